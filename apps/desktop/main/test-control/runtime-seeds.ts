/*
 * Brings a live session into one of several runtime states, picked by kind from a table of seed
 * functions. The entry point looks up the session, makes a request id and passes both to the seed.
 * Seeds work on the session object in memory and tell the rest of the app through events, prompts,
 * the background task list or the auth request service. Those that ask the user something hand the
 * request id back, so that the caller can answer it.
 */
import type { RuntimeSeedKind } from '@ostral/contract/rpc/test-control';
import type { UserInputQuestion } from '@ostral/core/agent/user-input-request';
import type { BrowserWaitScreenshot } from '@ostral/core/sessions/pending-user-action-request';
import { upsertBackgroundTask } from '../sessions/background/background-task-list';
import { openPrompt } from '../sessions/prompts/open-prompts';
import type { SessionContext } from '../sessions/session-context';
import type { SessionInstance } from '../sessions/session-instance';
import { createPlaceholderAgent } from './placeholder-agent';

/**
 * Limits the seeds to four members of the session context, which are also all that a caller has to
 * supply.
 */
type SessionAccess = Pick<SessionContext, 'sessions' | 'events' | 'authRequests' | 'services'>;

/** `requestId` is for the kinds that ask the user something, which answer with it. */
type Seed = (access: SessionAccess, session: SessionInstance, requestId: string) => { requestId?: string };

const QUESTION: UserInputQuestion = {
  id: 'runtime-boundary',
  header: 'Boundary',
  question:
    'Does the runtime boundary survive navigation after the user switches workspaces, returns to this session, and expects the clarifying question to remain readable?',
  options: [
    {
      label: 'Yes',
      description:
        'Confirms the main-owned runtime snapshot survived after navigating away, rehydrating the session, returning to the structured question, and preserving the complete option explanation without clipping it.',
    },
    { label: 'No', description: 'Skip this check.' },
  ],
};

/** A live wait always comes with a picture of its page. */
const BLANK_PAGE: BrowserWaitScreenshot = {
  src: 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7',
  alt: 'A blank page',
};

/**
 * Typed as a full record, so a new seed kind does not compile until it has an entry here.
 */
const SEEDS: Record<RuntimeSeedKind, Seed> = {
  live_stream({ events }, session) {
    const delta = 'Deterministic runtime streaming text';
    const targetUuid = `streaming:${session.id}`;
    const parentToolUseId = 'e2e-runtime-parent';
    // The session gets the same text, target and parent as the event below, and gets them first. A
    // listener that reads the session when the event arrives finds the matching state.
    session.sessionState = 'running';
    session.streamingText = delta;
    session.streamingTargetUuid = targetUuid;
    session.streamingParentToolUseId = parentToolUseId;
    events.sendEvent(
      { type: 'text_delta', sessionId: session.id, targetUuid, delta, parentToolUseId },
      session.workspace.id,
    );
    return {};
  },

  ask_user_question(access, session, requestId) {
    // An agent that the session already has is kept. The placeholder fills in only where there is
    // none, and is given this request id so that it accepts the answer.
    session.agent ??= createPlaceholderAgent(requestId);
    const request = {
      sessionId: session.id,
      requestId,
      threadId: 'e2e-thread',
      turnId: 'e2e-turn',
      itemId: 'e2e-item',
      questions: [QUESTION],
    };
    openPrompt(access, session, { type: 'ask_user_question', requestId, request });
    return { requestId };
  },

  browser_wait_for_user(access, session, requestId) {
    const reason = 'Deterministic browser wait for runtime-boundary harness';
    // Nothing is waiting on this request, so both callbacks are empty. The prompt below carries
    // the same id, which ties it to this wait.
    session.pendingBrowserWait = { requestId, resolve() {}, reject() {} };
    openPrompt(access, session, { type: 'browser_wait_for_user', requestId, reason, screenshot: BLANK_PAGE });
    return { requestId };
  },

  background_shell(access, session) {
    const now = Date.now();
    // Both ids share one clock reading: at 1000 they are `e2e-shell-1000` and `e2e-tool-1000`.
    const [id, toolUseId] = [`e2e-shell-${now}`, `e2e-tool-${now}`];
    // Only the command's text is recorded, under the id that the task below also uses. No process
    // is started.
    session.backgroundShellCommands.set(id, 'sleep 30');
    upsertBackgroundTask(access, session, {
      id,
      type: 'shell',
      sourceCallId: toolUseId,
      toolUseId,
      startTime: now,
      elapsedSeconds: 0,
      intent: 'Deterministic runtime-boundary shell',
    });
    return {};
  },

  pending_inputs({ events }, session) {
    const queuedAt = Date.now();
    const content = 'Queued follow-up that should stay out of the transcript';
    // Replaces the whole list, so inputs that were already queued are dropped.
    session.pendingInputs = [{ id: `e2e-pending-input-${queuedAt}`, content, queuedAt, priority: 'next' }];
    // Sends a copy of the array, so a later change to the session's own list does not alter the
    // list in this update.
    events.sendUpdate(session, { kind: 'pending_inputs', pendingInputs: [...session.pendingInputs] });
    return {};
  },

  anchored_auth_request({ authRequests }, session, requestId) {
    authRequests.presentAuthRequest(session, {
      requestId,
      anchorToolUseId: 'e2e-auth-tool-use',
      sessionId: session.id,
      sourceSlug: 'gmail',
      sourceName: 'Gmail',
      displayName: 'Gmail',
      workspaceId: session.workspace.id,
    });
    return { requestId };
  },

  etl_failed({ events }, session) {
    session.etlFailed = { cause: 'Deterministic E2E transcript import failure', failedAt: Date.now() };
    // The patch is empty; the failure itself is on the session object that is passed along with
    // it.
    events.sendUpdate(session, { kind: 'metadata_flags', patch: {} });
    return {};
  },
};

/** Puts a live session into a known state and pushes what a page would see. Nothing is persisted. */
export function seedRuntimeStateForTest(
  access: SessionAccess,
  sessionId: string,
  kind: RuntimeSeedKind,
): { requestId?: string } {
  const session = access.sessions.get(sessionId);
  if (!session) throw new Error(`Session ${sessionId} not found`);
  // The id is made for every kind, even those that ignore it. For `browser_wait_for_user` at 1000
  // it is `e2e-browser_wait_for_user-1000`.
  return SEEDS[kind](access, session, `e2e-${kind}-${Date.now()}`);
}
