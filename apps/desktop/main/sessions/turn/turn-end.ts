import { isNothingNew } from '@ostral/core/automations/automation';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import {
  deriveLastMessageRole,
  isFailure,
  visibleSessionEntryText,
} from '@ostral/core/sessions/session-preview';
import { starterOf } from '@ostral/core/sessions/session-starter';
import { findLastAnswer } from '@ostral/core/transcript/turns';
import { setLimitReached } from '@ostral/shared/config/llm-connections';
import { clearConnectionAuthFailed } from '../../llm/auth-failed';
import { keepHandedOverFiles } from '../metadata/edited-files';
import { markSessionRead } from '../metadata/read-marks';
import { getAutomationSessionMutationTargets } from '../metadata/session-changes';
import { isMiniMaxManagedSession } from '../send/minimax-session';
import { nextPendingInput, processNextPendingInput } from '../send/send-queue';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { refreshDescriptionFromEntries } from '../titles/description';
import { generateTitle } from '../titles/generate-title';
import { lookAtKnownFiles } from './known-files';
import type { TerminalReason } from './terminal-state';
import { clearStreamingText } from './turn-start';

interface TurnEnd {
  reason: TerminalReason;
  /** The `processingGeneration` of the turn that ended. */
  generation: number;
  drainQueue: boolean;
}

async function confirmCompletedTurn(context: SessionContext, session: SessionInstance): Promise<void> {
  const slug = getSelectedSessionConnectionSlug(session.connectionBinding);
  if (slug) {
    context.connectionAuthRecoveryAttempts.delete(slug);
    clearConnectionAuthFailed(slug);
    setLimitReached(slug);
  }
  if (isMiniMaxManagedSession(session))
    context.log.info('Skipping SDK transcript convergence refresh for MiniMax session after turn complete');
  else await context.transcriptConvergence.refreshAfterComplete(session);
}

/** What the agent said last, or what went wrong since. */
function readNews({ entries }: SessionInstance): { text?: string; hasFailed: boolean } {
  const latest = entries.findLast((entry) => isFailure(entry) || visibleSessionEntryText(entry));
  if (latest && isFailure(latest)) return { text: latest.message, hasFailed: true };
  return { text: latest && visibleSessionEntryText(latest), hasFailed: false };
}

function isQuietRun(session: SessionInstance): boolean {
  return session.triggeredBy !== undefined && isNothingNew(readNews(session).text);
}

const dayOf = ({ createdAt = 0 }: SessionInstance) => new Date(createdAt).toDateString();

/** Whether the latest of the automation's other runs that had anything to tell has failed today, and nobody has looked at it. */
function hasFailedUnseen(context: SessionContext, session: SessionInstance): boolean {
  const [latest] = getAutomationSessionMutationTargets(context, session.id)
    .filter((run) => run !== session && !isNothingNew(run.description))
    .sort((a, b) => (b.createdAt ?? 0) - (a.createdAt ?? 0));
  if (!latest?.hasUnread || latest.isArchived || dayOf(latest) !== dayOf(session)) return false;
  return (deriveLastMessageRole(latest.entries) ?? latest.lastMessageRole) === 'error';
}

/**
 * The user has asked for what an automation answers, which may be a reminder. One that fails could do so every few
 * minutes, and is heard of once a day until they look. The heartbeat runs unasked: only its drafts are worth a notification.
 */
async function notifyOfNews(context: SessionContext, session: SessionInstance): Promise<void> {
  const { events, services } = context;
  const { text, hasFailed } = readNews(session);
  const isAwaited = session.triggeredBy && !(hasFailed && hasFailedUnseen(context, session));
  if (session.hidden && !session.todoTaskId && !isAwaited) {
    const drafters = await services.actionCardService?.listDrafters(session.workspace.id);
    if (drafters?.includes(session.id)) events.notifyUser(session, 'A draft waits for your approval.');
    return;
  }
  if (text) events.notifyUser(session, text);
}

async function updateReadState(context: SessionContext, session: SessionInstance): Promise<void> {
  if (context.viewingTracker.isBeingViewed(session.id, session.workspace.id))
    return markSessionRead(context, session.id);
  if (session.hasUnread || isQuietRun(session)) return;
  session.hasUnread = true;
  await context.store.persistSessionMetadataPatch({
    workspaceRootPath: session.workspace.rootPath,
    sessionId: session.id,
    updates: { hasUnread: true },
  });
}

function generateDeferredTitle(context: SessionContext, session: SessionInstance): void {
  const message = session.pendingAiTitleMessage;
  session.pendingAiTitleMessage = undefined;
  if (!message) return;
  setImmediate(() => {
    generateTitle(context, session, message).catch((error: unknown) =>
      context.log.warn(`Deferred title generation failed for session ${session.id}:`, error),
    );
  });
}

/** What waits for a turn end that no queued message follows. `answeredAt` is set when the turn gave an answer. */
function finishIdleState(
  context: SessionContext,
  session: SessionInstance,
  reason: TerminalReason,
  answeredAt?: number,
): void {
  const { tokenUsage, hasUnread } = session;
  context.events.sendUpdate(session, {
    kind: 'session_state',
    state: 'idle',
    tokenUsage,
    lastMessageAt: answeredAt,
  });
  if (hasUnread !== undefined)
    context.events.sendUpdate(session, { kind: 'metadata_flags', patch: { hasUnread } });
  if (reason !== 'complete') session.pendingAiTitleMessage = undefined;
  if (!answeredAt) return;
  generateDeferredTitle(context, session);
  refreshDescriptionFromEntries(context, session);
}

function startFollowUps(
  context: SessionContext,
  session: SessionInstance,
  { reason, drainQueue }: TurnEnd,
  answeredAt?: number,
): void {
  // The next message takes the events along, unless it is a command. So the wish for a wake outlives its turn.
  if (drainQueue && nextPendingInput(session)) {
    processNextPendingInput(context, session);
    return;
  }
  // The user may have deleted the queued messages by now, and the next one must not wait behind them.
  session.isQueueMoving = false;
  const wantsWake = session.pendingWakeAfterTurn;
  session.pendingWakeAfterTurn = false;
  finishIdleState(context, session, reason, answeredAt);
  if (session.hasUnread && reason !== 'interrupted' && !isQuietRun(session))
    notifyOfNews(context, session).catch((error: unknown) =>
      context.log.warn(`Failed to tell of the news in session ${session.id}:`, error),
    );
  if (wantsWake && reason === 'complete') context.requestAgentWake(session);
}

/**
 * The one handler that makes a session idle, which it does before its first wait. It has no effect for a turn that
 * has already ended or been replaced, and it never rejects.
 */
export async function onProcessingStopped(
  context: SessionContext,
  session: SessionInstance,
  end: TurnEnd,
): Promise<void> {
  const { reason, generation } = end;
  if (!isSessionActive(session) || generation !== session.processingGeneration) return;
  const { authRequests, events, services, log } = context;
  log.info(`Processing stopped for session ${session.id}: ${reason}`);

  const answeredAt = reason === 'complete' && findLastAnswer(session.entries) ? Date.now() : undefined;
  // The clean-up of runs takes a file that was changed later for the user's, also where the run failed.
  const lastMessageAt = answeredAt ?? (starterOf(session) ? Date.now() : undefined);
  if (lastMessageAt) session.lastMessageAt = lastMessageAt;
  session.sessionState = 'idle';
  session.isQueueMoving = end.drainQueue && nextPendingInput(session) !== undefined;
  session.currentStatus = undefined;
  clearStreamingText(session);
  // Other prompts are withdrawn by whoever waits for them: a background agent goes on after a turn that failed.
  authRequests.clearPages(session);
  events.sendUpdate(session, { kind: 'session_state', state: 'idle', lastMessageAt });
  services.power.onSessionStopped();
  // Before the transcript is read back, which takes the application's own rows from the sidecar.
  context.persistSession(session);

  // Tidying that fails must not strand the queue.
  const logFailure = (error: unknown) =>
    log.warn(`Failed to tidy up after a turn of session ${session.id}:`, error);
  // For the next message, which tells what has changed since.
  await lookAtKnownFiles(session).catch(logFailure);
  await services.chromeBroker?.releaseSessionChrome(session.id).catch(logFailure);
  if (reason === 'complete') await confirmCompletedTurn(context, session).catch(logFailure);
  keepHandedOverFiles(context, session).catch(logFailure);
  if (session.isArchived || !context.sessions.has(session.id)) {
    session.isQueueMoving = false;
    return;
  }
  // A failure is news too: the work stands still until the user looks.
  if (reason !== 'interrupted') await updateReadState(context, session).catch(logFailure);

  // A turn that began during the waits has its own end, which starts what follows.
  if (!isSessionActive(session) && generation === session.processingGeneration)
    startFollowUps(context, session, end, answeredAt);
  context.persistSession(session);
}
