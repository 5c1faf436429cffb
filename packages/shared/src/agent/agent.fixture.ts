/*
 * Starts an agent for a test, pointed at a scripted model by its environment, and offers helpers
 * that pick out events. `turn` sends a message and collects events up to the idle state, after
 * which `lastRequest` shows what the model was sent. Agent and model are shut down when the test
 * finishes.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { AgentEvent, AgentEventOf } from '@ostral/core/agent/agent-event';
import { SCRIPTED_API_KEY, startScriptedModel } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { onTestFinished } from 'vitest';
import type { ClaudeAgentInput } from './backend-config';
import type { ChatOptions } from './chat-options';
import { ClaudeAgent } from './claude-agent';

export function ofType<Type extends AgentEvent['type']>(events: AgentEvent[], type: Type) {
  return events.filter((event): event is AgentEventOf<Type> => event.type === type);
}

export const lifecycleOf = (events: AgentEvent[]) =>
  ofType(events, 'sdk_lifecycle').map(({ event }) => event);

export const isIdle = (event: AgentEvent) => event.type === 'session_state' && event.state === 'idle';

export const isFailure = (event: AgentEvent) => event.type === 'error' || event.type === 'typed_error';

/** A real agent on the real engine, in a workspace of its own, talking to the scripted model. */
export async function startAgent(overrides: Partial<ClaudeAgentInput> = {}) {
  const model = await startScriptedModel();
  const rootPath = join(tempDir(), 'studio');
  mkdirSync(rootPath);
  // The overrides are spread last and replace whole fields, so a test that passes its own
  // `envOverrides` must repeat the model's address and key.
  const agent = new ClaudeAgent({
    workspace: { id: 'workspace', rootPath },
    session: { id: 'session-1' },
    model: 'claude-sonnet-4-6',
    skipConfigWatcher: true,
    envOverrides: {
      ANTHROPIC_BASE_URL: model.url,
      ANTHROPIC_API_KEY: SCRIPTED_API_KEY,
      CLAUDE_CODE_EMIT_SESSION_STATE_EVENTS: '1',
      CLAUDE_CODE_ENTRYPOINT: 'local-agent',
      CLAUDE_CODE_MAX_RETRIES: '0',
    },
    ...overrides,
  });
  onTestFinished(async () => {
    agent.destroy();
    await model.close();
  });

  /** The events from now on, up to the first that matches. */
  function eventsUntil(isLast: (event: AgentEvent) => boolean): Promise<AgentEvent[]> {
    const events: AgentEvent[] = [];
    return new Promise((resolve) => {
      // There is one handler at a time: a second call takes over, and an earlier promise still
      // waiting never resolves. The handler stays after the match, so the caller gets a copy that
      // no longer grows.
      agent.onEvent = (event) => {
        events.push(event);
        if (isLast(event)) resolve([...events]);
      };
    });
  }

  async function turn(text: string, options: ChatOptions = {}, isLast = isIdle): Promise<AgentEvent[]> {
    // Listening starts before sending, so that no early event is missed.
    const events = eventsUntil(isLast);
    await agent.send(text, [], { userMessageUuid: randomUUID(), ...options });
    return events;
  }

  function lastRequest() {
    const request = model.turns.at(-1);
    if (!request) throw new Error('The model was never called');
    return request;
  }

  return { agent, model, rootPath, turn, eventsUntil, lastRequest };
}
