import { TASK_ATTACHED_PROMPT } from '@ostral/shared/prompts/task-attached-prompt';
import { localClaudeAgentBlockedToolNames, resolveAgentProfile } from './agent-profiles';

interface PolicySession {
  todoTaskId?: string;
}

export interface RuntimeTurnKind {
  isHeartbeatSweep: boolean;
  isUnattended?: boolean;
}

export interface InitialSessionRuntimePolicy {
  runtimeBlockedToolNames: string[];
  extraSystemPromptSections: string[];
}

export function resolveRuntimeBlockedToolNames(
  { todoTaskId }: PolicySession,
  { isHeartbeatSweep, isUnattended }: RuntimeTurnKind,
): string[] {
  return localClaudeAgentBlockedToolNames(
    resolveAgentProfile({ isHeartbeatSweep, isUnattended, todoTaskId }),
  );
}

/** An agent outlives its first turn, so what a sweep blocks comes with each turn's capability snapshot instead. */
export function composeInitialSessionRuntimePolicy(session: PolicySession): InitialSessionRuntimePolicy {
  return {
    runtimeBlockedToolNames: resolveRuntimeBlockedToolNames(session, { isHeartbeatSweep: false }),
    extraSystemPromptSections: session.todoTaskId ? [TASK_ATTACHED_PROMPT] : [],
  };
}

export function composeSessionRuntimeSourcePolicy(
  session: PolicySession,
  turn: RuntimeTurnKind,
): { runtimeBlockedToolNames: string[] } {
  return { runtimeBlockedToolNames: resolveRuntimeBlockedToolNames(session, turn) };
}

export function composeSessionRuntimeUserEntryPolicy(session: PolicySession): {
  goalStatusRecording: 'enabled' | 'disabled';
} {
  return { goalStatusRecording: session.todoTaskId ? 'enabled' : 'disabled' };
}
