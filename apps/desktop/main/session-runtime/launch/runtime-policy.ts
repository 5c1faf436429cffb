import {
  KNOWN_ACTION_KINDS,
  type KnownActionKind,
  manifestForKind,
} from '@ostral/action-cards-core/manifest';
import { isOfferedByBackend } from '@ostral/shared/backend/backend-offer';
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

/** A card can go out while its app is connected, and a call while calls are switched on. */
export function listSendableKinds(connectedApps: readonly string[]): KnownActionKind[] {
  const platforms = new Set<string | undefined>(connectedApps);
  if (getSetting('phoneCallsEnabled')) platforms.add('phone');
  return KNOWN_ACTION_KINDS.filter(
    (kind) => !RETIRED_KINDS.has(kind) && platforms.has(manifestForKind(kind)?.platformSlug),
  );
}

/**
 * Every card but a phone call takes an app. With Tasks on, a sweep only suggests tasks, and their own agents draft
 * the cards.
 */
export function canDraftActionCards({ isHeartbeatSweep }: RuntimeTurnKind): boolean {
  const canSend = isOfferedByBackend('apps') || getSetting('phoneCallsEnabled');
  return canSend && !(isHeartbeatSweep && getTasksAlphaEnabled());
}

/**
 * The system prompt leaves out what it says of these tools, so those that no server can offer are named here too. What
 * is connected plays no part: a change here ends the engine's process, with all that goes on in its background.
 */
export function resolveRuntimeBlockedToolNames(
  { todoTaskId }: PolicySession,
  turn: RuntimeTurnKind,
): string[] {
  return [
    ...localClaudeAgentBlockedToolNames(resolveAgentProfile({ ...turn, todoTaskId })),
    ...(canDraftActionCards(turn) ? [] : ['mcp__action_cards__create_action_card']),
    ...(todoTaskId && !turn.isHeartbeatSweep ? ['mcp__tasks__create_task'] : []),
  ];
}

/** An agent outlives its first turn, so what a sweep blocks comes with each turn's capability snapshot instead. */
export function composeInitialSessionRuntimePolicy(session: PolicySession): InitialSessionRuntimePolicy {
  return {
    runtimeBlockedToolNames: resolveRuntimeBlockedToolNames(session, { isHeartbeatSweep: false }),
    extraSystemPromptSections: session.todoTaskId ? [TASK_ATTACHED_PROMPT] : [],
  };
}

export function composeSessionRuntimeUserEntryPolicy(session: PolicySession): {
  goalStatusRecording: 'enabled' | 'disabled';
} {
  return { goalStatusRecording: session.todoTaskId ? 'enabled' : 'disabled' };
}
