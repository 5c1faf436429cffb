import {
  KNOWN_ACTION_KINDS,
  type KnownActionKind,
  manifestForKind,
} from '@ostral/action-cards-core/manifest';
import { getTasksAlphaEnabled } from '@ostral/shared/config/feature-gates';
import { getSetting } from '@ostral/shared/config/settings';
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

/** Registered, so that existing cards work, but never offered to the agent. */
const RETIRED_KINDS = new Set<KnownActionKind>(['twitter_send']);

/** A card can go out while its app is connected, an iMessage from a Mac, and a call while calls are switched on. */
export function listSendableKinds(connectedApps: readonly string[]): KnownActionKind[] {
  const platforms = new Set<string | undefined>(connectedApps);
  if (process.platform === 'darwin') platforms.add('imessage');
  if (getSetting('phoneCallsEnabled')) platforms.add('phone');
  return KNOWN_ACTION_KINDS.filter(
    (kind) => !RETIRED_KINDS.has(kind) && platforms.has(manifestForKind(kind)?.platformSlug),
  );
}

/** With Tasks on, a sweep only suggests tasks, and their own agents draft the cards. */
export const canDraftActionCards = ({ isHeartbeatSweep }: RuntimeTurnKind): boolean =>
  !(isHeartbeatSweep && getTasksAlphaEnabled());

/** The system prompt leaves out what it says of these tools, so those that no server offers are named here too. */
export function resolveRuntimeBlockedToolNames(
  { todoTaskId }: PolicySession,
  turn: RuntimeTurnKind,
  connectedApps: readonly string[],
): string[] {
  const canDraft = canDraftActionCards(turn) && listSendableKinds(connectedApps).length > 0;
  return [
    ...localClaudeAgentBlockedToolNames(resolveAgentProfile({ ...turn, todoTaskId })),
    ...(canDraft ? [] : ['mcp__action_cards__create_action_card']),
    ...(todoTaskId && !turn.isHeartbeatSweep ? ['mcp__tasks__create_task'] : []),
  ];
}

/** An agent outlives its first turn, so what a sweep blocks comes with each turn's capability snapshot instead. */
export function composeInitialSessionRuntimePolicy(session: PolicySession): InitialSessionRuntimePolicy {
  return {
    runtimeBlockedToolNames: resolveRuntimeBlockedToolNames(session, { isHeartbeatSweep: false }, []),
    extraSystemPromptSections: session.todoTaskId ? [TASK_ATTACHED_PROMPT] : [],
  };
}

export function composeSessionRuntimeUserEntryPolicy(session: PolicySession): {
  goalStatusRecording: 'enabled' | 'disabled';
} {
  return { goalStatusRecording: session.todoTaskId ? 'enabled' : 'disabled' };
}
