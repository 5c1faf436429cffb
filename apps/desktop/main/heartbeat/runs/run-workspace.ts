/*
 * Carries out one heartbeat run for a workspace: it gathers the input once, makes an attempt, and
 * makes one more if the first fails in a way that allows it. Both attempts get the same prepared
 * input, so a retry does not rebuild the context. A success records when the run began, and the
 * next run's context is built from that time. Failure reaches the caller as a rejection, while a
 * workspace that has been turned off in the meantime ends the run quietly. One span is handed down
 * through all the steps and collects their attributes.
 */
import type { Span } from '@opentelemetry/api';
import type { Workspace } from '@ostral/core/config/stored-config';
import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import { isWaitingForUser } from '@ostral/core/sessions/waiting-for-user';
import { mainLog } from '@ostral/shared/logging/logger';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { classifyErrorCategory } from '../../analytics/classifiers';
import { findUsedRuns } from '../../sessions/metadata/used-runs';
import { isSessionActive } from '../../sessions/session-activity';
import { buildHeartbeatContext } from '../context/build-context';
import { fetchConnectedApps } from '../context/connected-apps';
import { loadHeartbeatSchedulerState, recordHeartbeatRunCompleted } from '../schedule/scheduler-state';
import type { HeartbeatDeps, HeartbeatServiceContext } from '../service-context';
import {
  heartbeatAttemptError,
  heartbeatAttemptSucceeded,
  heartbeatOutcomeDescription,
  retryBlockedReason,
} from './attempt-result';
import { runHeartbeatAttempt } from './run-attempt';
import type { HeartbeatRunTrigger } from './run-queue';

/**
 * Takes the place of the app lines when they could not be fetched. An empty list is a known answer
 * and is passed on as it is.
 */
const UNKNOWN_APPS =
  '- The list could not be loaded for this run. Go by the tools that you have, and say in the briefing that some apps may not have been checked.';

const describe = ({ name, id }: Workspace) => `workspace "${name}" (${id})`;

async function prepareRun(
  { backendFetch, settings, sessionManager }: HeartbeatServiceContext,
  workspace: Workspace,
  span: Span,
) {
  // Taken before the first await, because it becomes `lastCompletedRunAt`. With a run from 10:00
  // to 10:05, something that arrives at 10:02 still counts as new for the next one.
  const startedAt = Date.now();
  const knownApps = await fetchConnectedApps(backendFetch, workspace.id);
  const connectedApps = knownApps ?? [UNKNOWN_APPS];
  const resolved = settings.resolveForWorkspace(workspace.id);
  if (!resolved) return null;

  const { context, sessionCount } = await buildHeartbeatContext({
    workspace,
    promptTemplate: resolved.prompt,
    connectedApps,
    maxSessions: resolved.maxSessions,
    readTranscript: async (input) => {
      const { store } = sessionManager.context;
      return (await store.readHydratedProductTranscript({ ...input, isForText: true })).entries;
    },
    stateOf(sessionId) {
      const session = sessionManager.context.sessions.resolve(sessionId);
      if (!session || !isSessionActive(session)) return undefined;
      return isWaitingForUser(session.pendingUserActionRequests) ? 'waiting' : 'working';
    },
    backendFetch,
    lastRunAt: loadHeartbeatSchedulerState().get(workspace.id)?.lastCompletedRunAt,
  });
  mainLog.info(`HeartbeatService: context built (${context.length} chars)`);
  // The count is of lines, so an unknown list counts as 1. Only the leading dash is cut off: "-
  // Calendar" is recorded as "Calendar".
  span.setAttributes({
    'heartbeat.input.digest_session_count': sessionCount,
    'heartbeat.input.connected_apps_count': connectedApps.length,
    'heartbeat.input.connected_apps': connectedApps.map((line) => line.replace(/^- /, '')).join(','),
    'heartbeat.input.has_prompt_template': resolved.prompt !== '',
    'heartbeat.input.context_length': context.length,
  });
  function recordCompletion(): void {
    // The next run has to make up for the apps that this one may not have seen.
    if (knownApps) recordHeartbeatRunCompleted(workspace.id, startedAt);
  }
  return { workspace, context, model: resolved.model, span, recordCompletion };
}

/**
 * Answers true only once the session is deleted. It catches its own errors because the retry has
 * already succeeded by then, and a throw here would turn that run into a failed one.
 */
async function deleteFailedHeartbeatAttemptAfterRetry(
  { sessionManager }: HeartbeatDeps,
  sessionId: string,
): Promise<boolean> {
  const { context } = sessionManager;
  const session = context.sessions.get(sessionId);
  if (!session || !isHeartbeatSession(session)) return false;
  try {
    // A session with used runs is kept, even though its attempt failed.
    if ((await findUsedRuns(context, [session])).length > 0) return false;
    await sessionManager.deleteSession(sessionId);
    return true;
  } catch (error) {
    mainLog.warn(
      `HeartbeatService: retry succeeded but failed to delete original session ${sessionId}`,
      error,
    );
    return false;
  }
}

async function runWithOneRetry(
  service: HeartbeatServiceContext,
  workspace: Workspace,
  span: Span,
): Promise<void> {
  // A function and not a value: the setting can change during each await, so it is read again
  // after the preparation and again before a retry.
  const isOn = () => service.settings.getEnabledWorkspaceIds().includes(workspace.id);
  const input = await prepareRun(service, workspace, span);
  // Resolves without an error and without recording a completion, so `lastCompletedRunAt` keeps
  // its older value.
  if (!input || !isOn()) return mainLog.warn(`HeartbeatService: no longer on for ${describe(workspace)}`);

  const first = await runHeartbeatAttempt(service, 1, input);
  if (heartbeatAttemptSucceeded(first)) return input.recordCompletion();

  // A reset deletes the running session, and a retry would bring one back.
  const blockedReason = retryBlockedReason(first) ?? (isOn() ? null : 'disabled');
  if (blockedReason) {
    span.setAttributes({ 'heartbeat.retry.skipped': true, 'heartbeat.retry.skipped_reason': blockedReason });
    throw heartbeatAttemptError(first);
  }

  // Set before the second attempt starts, so the span shows the retry even if that attempt throws.
  span.setAttribute('heartbeat.retry.attempted', true);
  mainLog.warn(`HeartbeatService: retrying failed heartbeat for ${describe(workspace)}`, {
    sessionId: first.sessionId,
    reason: first.outcome.reason,
    description: heartbeatOutcomeDescription(first.outcome),
  });
  const second = await runHeartbeatAttempt(service, 2, input);
  const succeeded = heartbeatAttemptSucceeded(second);
  span.setAttribute('heartbeat.retry.outcome', succeeded ? 'success' : 'failed');
  // The error is that of the second attempt; the first one's reason is only in the warning above.
  // The clean-up below is not reached, so the first session stays.
  if (!succeeded) throw heartbeatAttemptError(second);

  // Comes before the deletion, so the completion does not depend on how the clean-up goes.
  input.recordCompletion();
  if (first.sessionId)
    span.setAttribute(
      'heartbeat.retry.deleted_failed_session',
      await deleteFailedHeartbeatAttemptAfterRetry(service, first.sessionId),
    );
}

/**
 * The trigger is only recorded on the span; a cron run and an immediate one take the same path
 * from here.
 */
export function runHeartbeatForWorkspace(
  service: HeartbeatServiceContext,
  workspace: Workspace,
  trigger: HeartbeatRunTrigger,
): Promise<void> {
  return withSpan(
    'heartbeat.run',
    { 'workspace.id': workspace.id, 'heartbeat.trigger': trigger },
    async (span) => {
      mainLog.info(`HeartbeatService: running for ${describe(workspace)}`);
      try {
        await runWithOneRetry(service, workspace, span);
      } catch (error) {
        if (error instanceof Error)
          span.setAttribute('heartbeat.error.category', classifyErrorCategory(error));
        // Thrown again after classification, or a failed run would look like a finished one.
        throw error;
      }
    },
  );
}
