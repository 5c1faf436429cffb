import { randomUUID } from 'node:crypto';
import type { OstralContextBlock } from '@ostral/core/agent/context-block';
import { synthesizeUndeliveredEvents } from '@ostral/shared/prompts/resolved-events';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { starterOf } from '../session-kind';
import { admit } from './admission';
import { runTurn } from './run-turn';

interface WakeOptions {
  isUnattended?: boolean;
  /** What the agent is told ahead of the events. */
  modelContextBlocks?: OstralContextBlock[];
}

/** For a caller that has been admitted. */
export function startWake(
  context: SessionContext,
  session: SessionInstance,
  { isUnattended = false, modelContextBlocks = [] }: WakeOptions = {},
): void {
  if (isSessionActive(session)) {
    session.pendingWakeAfterTurn = true;
    return;
  }
  if (session.isArchived || !context.sessions.has(session.id)) return;
  if (synthesizeUndeliveredEvents(session.entries).deliveredUuids.length === 0) return;
  session.wakeContext = modelContextBlocks;
  const turnId = randomUUID();
  void runTurn(context, session, {
    turnId,
    contextMessageUuid: turnId,
    message: '',
    runtimeText: '',
    userBadges: [],
    options: { modelContextBlocks },
    isSlashInvocation: false,
    takesContext: true,
    isHeartbeatSweep: false,
    isUnattended,
    hasUserRow: false,
  });
}

/** Tells the agent of the events it has not heard of: now, or when the running turn has completed. */
export function requestAgentWake(context: SessionContext, session: SessionInstance): void {
  // The user who sends a card of such a chat elsewhere would not see a question there.
  void admit(session, () => startWake(context, session, { isUnattended: starterOf(session) !== undefined }));
}
