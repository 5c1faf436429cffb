import { randomUUID } from 'node:crypto';
import type { OstralContextBlock } from '@ostral/core/agent/context-block';
import { starterOf } from '@ostral/core/sessions/session-starter';
import { synthesizeUndeliveredEvents } from '@ostral/shared/prompts/resolved-events';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { sessionKind } from '../session-kind';
import { admit } from './admission';
import { runTurn } from './run-turn';

interface WakeOptions {
  isUnattended?: boolean;
  /** Has the agent go on with its last turn, whether or not there are events to tell of. */
  retry?: {
    /** What the turn is about. The agent has it. */
    message: string;
    modelContextBlocks: OstralContextBlock[];
  };
}

/** For a caller that has been admitted. */
export function startWake(
  context: SessionContext,
  session: SessionInstance,
  { isUnattended = false, retry }: WakeOptions = {},
): void {
  if (isSessionActive(session)) {
    session.pendingWakeAfterTurn = true;
    return;
  }
  if (session.isArchived || !context.sessions.has(session.id)) return;
  if (!retry && synthesizeUndeliveredEvents(session.entries).deliveredUuids.length === 0) return;
  const turnId = randomUUID();
  void runTurn(context, session, {
    turnId,
    contextMessageUuid: turnId,
    message: retry?.message ?? '',
    runtimeText: '',
    userBadges: [],
    options: {
      modelContextBlocks: retry?.modelContextBlocks,
      attachmentRecoveryAttempt: retry?.modelContextBlocks.some(({ kind }) => kind === 'attachment_recovery'),
    },
    isSlashInvocation: false,
    takesContext: true,
    isHeartbeatSweep: retry !== undefined && sessionKind(session) === 'heartbeat',
    isUnattended,
    hasUserRow: false,
    wokenAfter: session.entries.at(-1)?.uuid,
  });
}

/** Tells the agent of the events it has not heard of: now, or when the running turn has completed. */
export function requestAgentWake(context: SessionContext, session: SessionInstance): void {
  // The user who sends a card of such a chat elsewhere would not see a question there.
  void admit(session, () => startWake(context, session, { isUnattended: starterOf(session) !== undefined }));
}
