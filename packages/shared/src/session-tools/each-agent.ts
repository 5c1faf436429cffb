import type { SdkTool } from '@ostral/claude-agent-sdk/tools';
import { fieldsOf, textOf } from '@ostral/core/json/loose-values';
import { KnownRecords } from './known-records';

/** The sub-agents' calls that are under way, each with the id of the one that makes it. */
const callers = new Map<string, string>();

/** A tool learns which call it answers. Only the engine's hooks hear who makes that. */
export function noteCaller(toolUseId: string, agentId?: string): void {
  if (agentId) callers.set(toolUseId, agentId);
}

export function forgetCallsOf(agentId: string): void {
  for (const [toolUseId, caller] of callers) if (caller === agentId) callers.delete(toolUseId);
}

const callerOf = (extra: unknown) =>
  callers.get(textOf(fieldsOf(fieldsOf(extra)._meta)['claudecode/toolUseId']));

/**
 * All agents of a chat call the same tools, and what one has seen, the others have not. So tools that remember what they have
 * shown are made once for each agent. Those of the chat's own know the given records.
 */
export function toolsOfEachAgent(
  createTools: (known: KnownRecords) => SdkTool[],
  known = new KnownRecords(),
): SdkTool[] {
  const toolsOf = new Map<string, SdkTool[]>();
  return createTools(known).map((own) => ({
    ...own,
    async handler(args, extra) {
      const caller = callerOf(extra);
      if (!caller) return own.handler(args, extra);
      const tools = toolsOf.get(caller) ?? createTools(new KnownRecords(known));
      toolsOf.set(caller, tools);
      const tool = tools.find(({ name }) => name === own.name) ?? own;
      return tool.handler(args, extra);
    },
  }));
}
