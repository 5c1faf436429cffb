import type { Span } from '@opentelemetry/api';
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import type { Workspace } from '@ostral/core/config/stored-config';
import { HEARTBEAT_SESSION_LABEL, isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { getAllDraftFiles } from '@ostral/shared/config/draft-files';
import { getAllSessionDrafts } from '@ostral/shared/config/drafts';
import { findFolder, isFolderThere, WAKE_MS } from '@ostral/shared/files/folder-reach';
import { mainLog } from '@ostral/shared/logging/logger';
import { loadWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { adoptSession } from '../../sessions/metadata/adopt-session';
import { markSessionRead } from '../../sessions/metadata/read-marks';
import type { SessionContext } from '../../sessions/session-context';
import type { SessionInstance } from '../../sessions/session-instance';
import type { HeartbeatDeps, HeartbeatServiceContext } from '../service-context';
import {
  errorToTerminalOutcome,
  type HeartbeatAttemptResult,
  heartbeatAttemptSucceeded,
} from './attempt-result';
import { watchSession } from './watch-session';

interface AttemptInput {
  workspace: Workspace;
  /** The rendered prompt. */
  context: string;
  model: string;
  span: Span;
}

function formatHeartbeatRunSessionName(): string {
  return `Heartbeat - ${new Date().toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'short' })}`;
}

/** What the agent says once a reply has come, or has not, is in no other briefing. */
async function tellsOfAwaitedReply(context: SessionContext, session: SessionInstance): Promise<boolean> {
  if (!session.hasUnread || !session.replyAwaitedUntil) return false;
  await context.ensureMessagesLoaded(session);
  return session.entries.some(
    (entry) => entry.type === 'system' && entry.subtype === 'awaited_reply_resolution',
  );
}

/**
 * The companion opens the latest run that is unread, or else the latest. So a briefing stays new until there is another,
 * which the run that begins now may never give. What the user has begun to write in an earlier run would be out of reach.
 */
async function retireEarlierRuns(
  { context }: HeartbeatDeps['sessionManager'],
  workspaceId: string,
  briefingId?: string,
): Promise<void> {
  try {
    const begun = new Set([...getAllSessionDrafts().keys(), ...Object.keys(getAllDraftFiles())]);
    for (const session of context.sessions.list()) {
      const isEarlierRun = session.workspace.id === workspaceId && isHeartbeatSession(session);
      if (!isEarlierRun || session.id === briefingId) continue;
      // Only a run that gave an answer has a description.
      const isSuperseded = briefingId ? !(await tellsOfAwaitedReply(context, session)) : !session.description;
      if (isSuperseded) await markSessionRead(context, session.id);
      if (begun.has(session.id)) adoptSession(context, session);
    }
  } catch (error) {
    mainLog.warn('HeartbeatService: failed to retire the earlier runs', error);
  }
}

async function createHeartbeatRunSession(
  { sessionManager, sessionJanitor }: HeartbeatDeps,
  { id: workspaceId, rootPath }: Workspace,
  model: string,
): Promise<string> {
  mainLog.info(`HeartbeatService: creating fresh heartbeat run session for workspace ${workspaceId}`);
  await retireEarlierRuns(sessionManager, workspaceId);
  const folder = loadWorkspaceConfig(rootPath)?.defaults?.workingDirectory;
  if (folder) await findFolder(folder, WAKE_MS);
  const { id } = await sessionManager.createSession(workspaceId, {
    name: formatHeartbeatRunSessionName(),
    label: HEARTBEAT_SESSION_LABEL,
    model,
    // Nobody would hear that the folder has moved or is out of reach, and most of what it looks after is elsewhere.
    workingDirectory: folder && !isFolderThere(folder) ? 'none' : undefined,
    hidden: true,
  });
  sessionJanitor?.kick().catch((error) => mainLog.warn('HeartbeatService: janitor sweep failed', error));
  return id;
}

/** A transcript that cannot be read may hold one, so it counts as a yes. */
function sessionHasToolUse({ sessionManager }: HeartbeatDeps, sessionId: string): Promise<boolean> {
  return sessionManager.getSession(sessionId).then(
    (session) => (session?.entries ?? []).flatMap(blocksOf).some(({ type }) => type === 'tool_use'),
    () => true,
  );
}

async function sendAndWait(
  deps: HeartbeatServiceContext,
  attempt: number,
  sessionId: string,
  { workspace, context }: AttemptInput,
): Promise<HeartbeatAttemptResult> {
  const watch = watchSession(deps, sessionId);
  // Whoever only tries the switch would pay for all of the run that it has started.
  const stopFollowing = deps.settings.transitions.add((_, { workspaceIds }) => {
    if (!workspaceIds.includes(workspace.id)) void deps.sessionManager.cancelProcessing(sessionId);
  });
  deps.sessionManager
    .sendMessage(sessionId, 'Run heartbeat check', undefined, undefined, {
      modelContextBlocks: [createOstralContextBlock('heartbeat', context)],
      internalCaller: true,
      unattended: true,
    })
    .then(({ blockedReason }) => {
      if (blockedReason) throw new Error(blockedReason);
      mainLog.info(`HeartbeatService: message sent for workspace "${workspace.name}" (attempt ${attempt})`);
    })
    .catch(watch.fail);
  const outcome = await watch.outcome.catch((error) =>
    errorToTerminalOutcome(error, workspace.id, sessionId),
  );
  watch.stop();
  stopFollowing();
  const toolUseStarted = await sessionHasToolUse(deps, sessionId);
  return { attempt, sessionId, outcome, toolUseStarted, sideEffects: [...watch.sideEffects].sort() };
}

function recordAttempt(
  span: Span,
  { attempt, outcome, toolUseStarted, sideEffects }: HeartbeatAttemptResult,
): void {
  const prefix = `heartbeat.attempt.${attempt}`;
  span.setAttributes({
    [`${prefix}.outcome`]: outcome.reason,
    [`${prefix}.produced_final_assistant`]: outcome.producedFinalAssistant,
    [`${prefix}.tool_use_started`]: toolUseStarted,
    [`${prefix}.side_effect_count`]: sideEffects.length,
    [`${prefix}.side_effect_kinds`]: sideEffects.join(','),
    [`${prefix}.error_code`]: outcome.errorCode,
  });
}

/** One turn in a fresh hidden session. Never rejects: a failure is the result's outcome. */
export async function runHeartbeatAttempt(
  deps: HeartbeatServiceContext,
  attempt: 1 | 2,
  input: AttemptInput,
): Promise<HeartbeatAttemptResult> {
  const { workspace, model, span } = input;
  let result: HeartbeatAttemptResult;
  try {
    const sessionId = await createHeartbeatRunSession(deps, workspace, model);
    mainLog.info(`HeartbeatService: using fresh run session ${sessionId} (attempt ${attempt})`);
    span.setAttribute(`heartbeat.attempt.${attempt}.session_id`, sessionId);
    span.setAttributes(
      attempt === 1
        ? { 'session.id': sessionId, 'heartbeat.session_created': true }
        : { 'heartbeat.retry.session_created': true },
    );
    result = await sendAndWait(deps, attempt, sessionId, input);
  } catch (error) {
    const outcome = errorToTerminalOutcome(error, workspace.id);
    result = { attempt, sessionId: undefined, outcome, toolUseStarted: false, sideEffects: [] };
  }
  recordAttempt(span, result);
  if (heartbeatAttemptSucceeded(result))
    await retireEarlierRuns(deps.sessionManager, workspace.id, result.sessionId);
  return result;
}
