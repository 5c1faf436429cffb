/*
 * Takes an outgoing message to a running turn, a place in the queue, or a reason why it was not
 * sent. `sendMessage` enters `startSend` through `admit`, while a caller already admitted, such as
 * a retry, calls `startSend` itself. From there `admitMessage` loads skills, checks their
 * preconditions and decides whether the message must wait; if not, `acceptMessage` writes the user
 * rows and returns the turn for `runTurn`. The queue entry travels along as `queued`, so that the
 * message is not queued twice and can be taken out when it is sent or held back.
 */
import { randomUUID } from 'node:crypto';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { PendingInput, SendMessageOptions } from '@ostral/core/sessions/pending-input';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { findFolder, WAKE_MS } from '@ostral/shared/files/folder-reach';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { loadAllSkills } from '@ostral/shared/skills/skill-storage';
import { buildOnboardingNextStepsHintText } from '../../session-runtime/onboarding-hint';
import { overtakeStreamingText } from '../agent-events/text-events';
import { keepAwaitedSignIns } from '../auth-requests/keep-awaited-sign-ins';
import { adoptSession } from '../metadata/adopt-session';
import { unarchiveSession } from '../metadata/flag-and-archive';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { sessionKind } from '../session-kind';
import { sessionTelemetryAttributes } from '../telemetry/session-attributes';
import { TurnTelemetryRecord } from '../telemetry/turn-telemetry';
import { admit } from '../turn/admission';
import { runTurn } from '../turn/run-turn';
import { outcomeSubject, settleSendFailure } from '../turn/send-failure';
import { emitOstralNotice } from '../turn/transcript-rows';
import { buildSessionRuntimeTurnMessage } from '../turn/turn-message';
import type { SessionTurnRequest } from '../turn/turn-request';
import { applySessionTurnUserEntries } from '../turn/user-entries';
import { isMiniMaxManagedSession } from './minimax-session';
import { prepareModelAttachmentsForSend } from './model-attachments';
import type { OutgoingMessage, SendResult } from './outgoing-message';
import { queueSessionPendingInput, takePendingInput } from './send-queue';
import { enforceSkillPreconditions } from './skill-preconditions';
import { trackMessageSubmitted } from './submission-analytics';

/**
 * The user rows are written before this wait, so a slow task update delays the turn by about two
 * seconds at most.
 */
const TASK_UPDATE_WAIT_MS = 2000;
/** Sooner, a message that is shown as waiting would only flicker. */
const MISSED_AFTER_MS = 500;

/**
 * An empty list of context blocks counts too, as it is truthy. Such a send does not count as the
 * user's writing, adds nothing to the session's task, and is not queued early while a folder
 * wakes.
 */
function isProgrammaticSend(options: SendMessageOptions): boolean {
  return Boolean(options.internalCaller || options.modelContextBlocks);
}

/**
 * Skills are read from disk, so only for a message that can name one. Where the disk has to wake first, the message takes its
 * place in the queue: the user would miss it, and a quit would lose it.
 */
async function loadSkillsFor(
  context: SessionContext,
  session: SessionInstance,
  outgoing: OutgoingMessage,
): Promise<{ skills: LoadedSkill[]; queued?: PendingInput }> {
  const { workspace, workingDirectory } = session;
  const { message, options, replaces } = outgoing;
  let { queued } = outgoing;
  // A slash anywhere is enough, so "and/or" also leads to a load.
  if (!message.includes('/') && !options.skillSlugs?.length) return { skills: [], queued };
  if (workingDirectory) {
    // Of a workflow that the user has picked, the agent would otherwise hear that there is none.
    const patienceMs = options.skillSlugs?.length ? WAKE_MS : undefined;
    // Whatever the search finds is turned into `true`, so a falsy result below means only that the
    // deadline has passed.
    const looked = findFolder(expandPath(workingDirectory), patienceMs).then(() => true);
    const isMissed = !replaces && !isProgrammaticSend(options);
    if (isMissed && !(await withDeadline(looked, MISSED_AFTER_MS)))
      queued ??= await queueSessionPendingInput(context, session, outgoing);
    // The deadline ends only the wait, not the search. If the folder answers after 3 seconds, the
    // message is queued at half a second and the skills are read at 3. `loadAllSkills` is
    // synchronous, so on a folder still asleep it could block the process.
    await looked;
  }
  return { skills: loadAllSkills(workspace.rootPath, workingDirectory), queued };
}

function buildTurnRequest(
  session: SessionInstance,
  outgoing: OutgoingMessage,
  skills: LoadedSkill[],
): SessionTurnRequest {
  const { message, attachments, storedAttachments, options } = outgoing;
  const turnMessage = buildSessionRuntimeTurnMessage({
    message,
    skills: skills.map(({ slug, sdkCommand, metadata }) => ({
      slug,
      sdkCommand,
      displayLabel: metadata.name,
    })),
    hasAttachments: Boolean(storedAttachments?.length || attachments?.length),
    existingBadges: options.badges,
  });
  // This id is also the key under which `acceptMessage` files the context blocks in
  // `untoldContext`.
  const turnId = randomUUID();
  const blocks = options.modelContextBlocks ?? [];
  // Fields of `turnMessage` win over those of the same name in `outgoing`, so the order of the
  // spreads matters. With `a` and `b` picked and only `a` loaded, `lostWorkflows` is `['b']`.
  return {
    ...outgoing,
    ...turnMessage,
    turnId,
    contextMessageUuid: turnMessage.takesContext ? randomUUID() : undefined,
    lostWorkflows: options.skillSlugs?.filter((picked) => !skills.some(({ slug }) => slug === picked)),
    isHeartbeatSweep: sessionKind(session) === 'heartbeat' && blocks.some(({ kind }) => kind === 'heartbeat'),
    isUnattended: options.unattended === true,
    hasUserRow: true,
    telemetry: new TurnTelemetryRecord(turnId, {
      ...sessionTelemetryAttributes(session),
      'llm.user_query_length': turnMessage.runtimeText.length,
      'llm.ostral_context_block_count': blocks.length,
      'turn.existing_message': false,
      'turn.priority': options.priority ?? 'normal',
    }),
  };
}

async function recordTaskUpdate(
  { services, monotonic, log }: SessionContext,
  session: SessionInstance,
  turn: SessionTurnRequest,
): Promise<void> {
  const { todoTaskId: taskId } = session;
  if (
    !taskId ||
    !services.appendTaskUserUpdate ||
    isProgrammaticSend(turn.options) ||
    turn.isSlashInvocation ||
    !turn.message.trim()
  )
    return;
  const update = services.appendTaskUserUpdate({
    taskId,
    sessionId: session.id,
    messageId: turn.turnId,
    message: turn.message,
    nowMs: monotonic(),
  });
  // The `catch` belongs to the update itself, so a failure that comes after the deadline is still
  // logged and does not become an unhandled rejection.
  await withDeadline(
    update.catch((error: unknown) => log.warn(`Failed to add the message to task ${taskId}:`, error)),
    TASK_UPDATE_WAIT_MS,
  );
}

/** Makes the message a user row, and returns the turn that is to answer it. */
async function acceptMessage(
  context: SessionContext,
  session: SessionInstance,
  outgoing: OutgoingMessage,
  skills: LoadedSkill[],
): Promise<SessionTurnRequest | undefined> {
  const { modelContextBlocks, onboardingNextSteps } = outgoing.options;
  // The queue entry is taken only after the files are read, so until then the user can still
  // withdraw the message.
  const { attachments, unreadableNames } = await prepareModelAttachmentsForSend(session, outgoing);
  // The user may have taken it back.
  if (outgoing.queued && !takePendingInput(context, session, outgoing.queued)) return undefined;
  // Context blocks count as content. Blank text with one unreadable file stops here with a notice;
  // with real text the message goes on, and the notice follows its row.
  const hasContent = outgoing.message.trim() || attachments?.length || modelContextBlocks?.length;
  if (unreadableNames.length > 0 && !hasContent) {
    const names = unreadableNames.map((name) => `"${name}"`).join(', ');
    emitOstralNotice(context, session, {
      level: 'warning',
      message: `${names} could not be read, so nothing was sent. Attach it again to send it.`,
    });
    context.persistSession(session);
    return undefined;
  }
  if (onboardingNextSteps?.length) {
    session.onboardingNextStepsHint = buildOnboardingNextStepsHintText(onboardingNextSteps);
    session.agent?.setOnboardingNextStepsHint(session.onboardingNextStepsHint);
  }

  const missingFiles = [...(outgoing.options.missingFiles ?? []), ...unreadableNames];
  const options = { ...outgoing.options, ...(missingFiles.length > 0 && { missingFiles }) };
  const turn = buildTurnRequest(session, { ...outgoing, attachments, options }, skills);
  // A retry has already copied these blocks into its `modelContextBlocks`, so they are filed again
  // below under the new turn's id.
  if (outgoing.replaces) delete session.untoldContext?.[outgoing.replaces];
  if (modelContextBlocks?.length)
    session.untoldContext = { ...session.untoldContext, [turn.turnId]: modelContextBlocks };
  overtakeStreamingText(context, session);
  applySessionTurnUserEntries(context, session, turn);
  for (const name of unreadableNames) {
    emitOstralNotice(context, session, {
      level: 'warning',
      message: `"${name}" could not be read, so the message was sent without it. Attach it again to include it.`,
    });
  }
  turn.telemetry?.recordTurnPhase('user_row_persisted', {
    'turn.context_user_uuid_present': turn.contextMessageUuid !== undefined,
  });
  await recordTaskUpdate(context, session, turn);
  trackMessageSubmitted(context, session, turn);

  // The session may have been archived or removed during the waits above. The row stays, but no
  // turn runs for it.
  if (!session.isArchived && context.sessions.has(session.id)) return turn;
  turn.telemetry?.finish('superseded', { 'turn.stall_class': 'archived_before_processing' });
  return undefined;
}

/** Gives no turn for a message that was held back or queued. */
async function admitMessage(
  context: SessionContext,
  session: SessionInstance,
  sent: OutgoingMessage,
): Promise<SendResult & { turn?: SessionTurnRequest }> {
  const { events } = context;
  // A message that is held back would go with the chat, too.
  if (!isProgrammaticSend(sent.options)) {
    session.userWroteAt = context.monotonic();
    keepAwaitedSignIns(context, session);
    events.emitSessionActivity({ kind: 'user_replied', ...outcomeSubject(session) });
    adoptSession(context, session, sent.options);
  }
  const { skills, queued } = await loadSkillsFor(context, session, sent);
  const outgoing = { ...sent, queued };
  const unmet = await enforceSkillPreconditions(context, session, outgoing, skills);
  if (unmet) {
    // Loading the skills may have queued the message, and once held back it must not be sent from
    // there later.
    if (queued) takePendingInput(context, session, queued);
    return { blockedReason: unmet.message };
  }
  // This comes after the preconditions, so a blocked message leaves the session archived, and
  // before `acceptMessage`, which gives no turn for an archived one.
  if (session.isArchived) await unarchiveSession(context, session.id);
  events.clearWorkflowPicker(session);
  await context.ensureMessagesLoaded(session);

  // Only a message that the queue itself sends goes before those that wait there.
  const mustWait = isSessionActive(session) || (session.isQueueMoving && !sent.queued);
  // The test above reads `sent.queued`, not `queued`: an entry made while the skills were loading
  // does not let a message overtake the queue. Priority `now` passes both an active turn and a
  // moving queue.
  if (!mustWait || outgoing.options.priority === 'now')
    return { turn: await acceptMessage(context, session, outgoing, skills) };
  if (!queued) await queueSessionPendingInput(context, session, outgoing);
  return {};
}

/** For a caller that has been admitted, who need not hold up others until the `result` is there. */
export async function startSend(
  context: SessionContext,
  session: SessionInstance,
  outgoing: OutgoingMessage,
): Promise<{ result: SendResult | Promise<SendResult> }> {
  // In these sessions `now` is lowered to `next`, so the message waits for an active turn instead
  // of cutting in.
  const mustWait = outgoing.options.priority === 'now' && isMiniMaxManagedSession(session);
  const options: SendMessageOptions = mustWait ? { ...outgoing.options, priority: 'next' } : outgoing.options;
  try {
    const { turn, blockedReason } = await admitMessage(context, session, { ...outgoing, options });
    if (!turn) return { result: { blockedReason } };
    // The promise is wrapped in an object because an async function would otherwise wait for it,
    // and admission would last until the turn had settled. `blockedReason` is read only
    // afterwards, since the run may set it.
    return { result: runTurn(context, session, turn).then(() => ({ blockedReason: turn.blockedReason })) };
  } catch (error) {
    // Failures before the turn starts end here, and the caller gets a result marked `isUnsent`
    // instead of a rejection.
    context.events.emitSessionTerminalOutcome(
      settleSendFailure(context, session, error, 'chat-startup').outcome,
    );
    return { result: { blockedReason: toErrorMessage(error), isUnsent: true } };
  }
}

/**
 * Resolves when the agent has taken the message, or when it was queued, held back or shown as failed.
 * It rejects only for an unknown session.
 */
export async function sendMessage(
  context: SessionContext,
  sessionId: string,
  outgoing: OutgoingMessage,
): Promise<SendResult> {
  const session = context.sessions.resolve(sessionId);
  if (!session) throw new Error(`Session ${sessionId} not found`);
  const { result } = await admit(session, () => startSend(context, session, outgoing));
  // This wait lies outside `admit`, so other messages can be admitted, and queued, while the turn
  // runs.
  return result;
}
