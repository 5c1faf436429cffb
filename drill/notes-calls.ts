import type { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import { lastToolResults, type ScriptedModel, toolUse } from '@ostral/testkit/scripted-model';
import { runTurn } from './chats';
import type { Fault, Relay } from './relay';

export const NOTES_REQUEST = 'List my notes';
const ANSWER = 'Buy milk';

/** The model reads this error, and puts it into words. */
function requireError(result: string): string {
  if (result === '' || result.includes(ANSWER)) throw new Error(`The model was told "${result}"`);
  return `"${result.split('\n')[0]}"`;
}

/** Turns of one chat, in each of which the model calls the MCP server "notes" once. */
export function notesCalls(client: BridgeClient, model: ScriptedModel, sessionId: string) {
  let turns = 0;

  /** Answers what the model was told. */
  async function call(beforeCall?: () => void): Promise<string> {
    let result = '';
    model.script(
      () => {
        beforeCall?.();
        return toolUse('mcp__notes__list_notes', {});
      },
      (request) => {
        result = lastToolResults(request).join('');
        return 'Done.';
      },
    );
    await runTurn(client, sessionId, `${NOTES_REQUEST} (${++turns})`);
    return result;
  }

  return {
    async requireAnswer(): Promise<void> {
      const result = await call();
      if (!result.includes(ANSWER)) throw new Error(`The model was told "${result}"`);
    },
    requireFailure: async () => requireError(await call()),
    /** The fault begins only once the turn has its tools. */
    async requireFailureInMidTurn(relay: Relay, fault: Fault): Promise<string> {
      const calling = Promise.withResolvers<void>();
      const result = call(calling.resolve);
      await Promise.race([calling.promise, result]);
      return requireError(await relay.during(fault, () => result));
    },
  };
}
