import type { SdkTool } from '@ostral/claude-agent-sdk/tools';
import { fieldsOf, textOf } from '@ostral/core/json/loose-values';
import { KnownRecords } from './known-records';

/** One of a chat's agents, for as long as it knows what it has seen: until its conversation is summarised. */
export interface Caller {
  /** Absent for the chat's own. */
  agentId?: string;
}

/** Of the calls that are under way. */
const callers = new Map<string, Caller>();

/** A tool learns which call it answers. Only the engine's hooks hear who makes that. */
export function noteCaller(toolUseId: string, caller: Caller): void {
  callers.set(toolUseId, caller);
}

export function forgetCalls(toolUseIds: readonly string[]): void {
  for (const toolUseId of toolUseIds) callers.delete(toolUseId);
}

const callerOf = (extra: unknown) =>
  callers.get(textOf(fieldsOf(fieldsOf(extra)._meta)['claudecode/toolUseId']));

/**
 * All agents of a chat call the same tools, and what one has seen, the others have not. So tools that remember what they have
 * shown are made once for each caller. Those of the chat's own agent know the given records.
 */
export function toolsOfEachAgent(
  createTools: (known: KnownRecords) => SdkTool[],
  known?: KnownRecords,
): SdkTool[] {
  const toolsOf = new WeakMap<Caller, SdkTool[]>();
  return createTools(known ?? new KnownRecords()).map((first) => ({
    ...first,
    async handler(args, extra) {
      const caller = callerOf(extra);
      if (!caller) return first.handler(args, extra);
      const tools = toolsOf.get(caller) ?? createTools((!caller.agentId && known) || new KnownRecords(known));
      toolsOf.set(caller, tools);
      const tool = tools.find(({ name }) => name === first.name) ?? first;
      return tool.handler(args, extra);
    },
  }));
}
