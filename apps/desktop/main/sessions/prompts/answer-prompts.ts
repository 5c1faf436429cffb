/*
 * Takes the user's reaction to an open prompt to whoever waits for it: an answer, a permission, a
 * finished or refused browser step, or the wish to see the page. A task's prompts are saved with
 * the session and are answered through a new message to the agent, so they need no live agent
 * here. The others belong to a running agent or to the session's pending browser wait, and are
 * settled directly. When the session, agent or prompt is gone, the result is false and the log has
 * a warning.
 */
import type { PermissionResponse } from '@ostral/core/agent/permission-request';
import type { UserInputResponse } from '@ostral/core/agent/user-input-request';
import {
  findPendingUserActionRequest,
  isDurablePendingUserActionRequest,
  isTaskInputAskUserQuestionRequest,
} from '@ostral/core/sessions/pending-user-action-request';
import { adoptSession } from '../metadata/adopt-session';
import type { SessionContext } from '../session-context';
import { cancelProcessing } from '../turn/stop-turn';
import { removePendingUserActionRequestAndBroadcast } from './open-prompts';
import { completeTaskBrowserActionRequest, respondToTaskInputRequest } from './resume-task';

/** An answer that comes too late is no failure: the page only learns that it was not delivered. */
function stale(context: SessionContext, warning: string): false {
  context.log.warn(warning);
  return false;
}

/**
 * Routes the answer by the kind of prompt: a task's question resumes the task, anything else goes
 * to the live agent under the same request id. The result tells whether the answer was delivered.
 */
export async function respondToUserInput(
  context: SessionContext,
  sessionId: string,
  requestId: string,
  response: UserInputResponse,
): Promise<boolean> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return stale(context, `Cannot respond to request_user_input - no session ${sessionId}`);
  await context.ensureMessagesLoaded(session);

  // Looked up after the wait above, so that a prompt that was closed in the meantime is not found.
  const prompt = findPendingUserActionRequest(session, requestId);
  if (prompt && isTaskInputAskUserQuestionRequest(prompt))
    return respondToTaskInputRequest(context, session, prompt, response);
  if (!session.agent)
    return stale(context, `Cannot respond to request_user_input - no agent for session ${sessionId}`);

  context.log.info(`request_user_input response for ${requestId}`);
  const delivered = await session.agent.respondToUserInput(requestId, { answers: response.answers });
  // An undelivered answer leaves the prompt and its draft as they are. After a delivery the
  // answers go along with the removal, since closeAnswers would otherwise move the typed text into
  // the chat's draft.
  if (delivered) {
    adoptSession(context, session);
    removePendingUserActionRequestAndBroadcast(context, session, requestId, response.answers);
  }
  return delivered;
}

/**
 * Permissions are asked by a live agent alone, so there is no way through a task here. The prompt
 * stays open unless the agent accepts the response.
 */
export function respondToPermissionRequest(
  context: SessionContext,
  sessionId: string,
  response: PermissionResponse,
): boolean {
  const session = context.sessions.resolve(sessionId);
  if (!session?.agent)
    return stale(context, `Cannot respond to permission_request - no agent for session ${sessionId}`);
  context.log.info(`permission_request response for ${response.requestId}: ${response.decision}`);
  const delivered = session.agent.respondToPermissionRequest(response);
  if (delivered) removePendingUserActionRequestAndBroadcast(context, session, response.requestId);
  return delivered;
}

export async function continueBrowserWaitForUser(
  context: SessionContext,
  sessionId: string,
  requestId: string,
): Promise<boolean> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return stale(context, `Cannot continue browser_wait_for_user - no session ${sessionId}`);

  const wait = session.pendingBrowserWait;
  // True also when the session has no wait at all. The id may then still be that of a task's
  // browser action, which does not use the session's slot.
  if (wait?.requestId !== requestId) {
    const prompt = findPendingUserActionRequest(session, requestId);
    if (prompt?.type === 'task_browser_action_request')
      return completeTaskBrowserActionRequest(context, session, prompt);
    return stale(context, `Cannot continue browser_wait_for_user - stale request ${requestId}`);
  }
  removePendingUserActionRequestAndBroadcast(context, session, requestId);
  // The code that awaits this promise runs later, when the slot below is already empty. The abort
  // listener of the wait then finds another value in the slot and does nothing.
  wait.resolve();
  session.pendingBrowserWait = null;
  context.log.info(`browser_wait_for_user resolved for ${requestId}`);
  return true;
}

/** The user's "no" to a step in the browser, or to anything that a task's agent left for them. */
export async function refuseRequest(
  context: SessionContext,
  sessionId: string,
  requestId: string,
): Promise<boolean> {
  const session = context.sessions.resolve(sessionId);
  const prompt = session && findPendingUserActionRequest(session, requestId);
  if (!prompt) return stale(context, `Cannot refuse request ${requestId} - it is no longer open`);
  // No answers are passed, so text that was typed into a refused question moves to the chat's
  // draft.
  removePendingUserActionRequestAndBroadcast(context, session, requestId);
  if (isDurablePendingUserActionRequest(prompt)) {
    // The next message tells the agent what is still open.
    context.persistSession(session);
    return true;
  }
  const wait = session.pendingBrowserWait;
  if (wait?.requestId === requestId) {
    // Emptied before the turn is cancelled: if that aborts the call's signal, the listener no
    // longer finds this wait and does not close it a second time.
    session.pendingBrowserWait = null;
    wait.reject(new Error('The user refused this step.'));
  }
  // Anything that is not durable was holding up a running turn, and a refusal ends that turn as a
  // whole, not just the one step.
  await cancelProcessing(context, session.id);
  return true;
}

/** Brings the page that the prompt is about to the front. The prompt stays open. */
export async function openBrowserWaitChromeTab(
  context: SessionContext,
  sessionId: string,
  requestId: string,
): Promise<boolean> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return stale(context, `Cannot open browser_wait_for_user tab - no session ${sessionId}`);

  const subject = `session=${session.id} request=${requestId}`;
  const wait = session.pendingBrowserWait;
  const isLiveWait = wait?.requestId === requestId;
  const prompt = findPendingUserActionRequest(session, requestId);
  const isTaskAction = prompt?.type === 'task_browser_action_request';
  context.log.info(`[browser-wait] Opening Chrome tab ${subject}`, {
    isLiveWait,
    isTaskAction,
    openPrompts: session.pendingUserActionRequests.length,
  });
  if (!isLiveWait && !isTaskAction)
    return stale(context, `[browser-wait] Cannot open Chrome tab - stale request ${subject}`);

  // The agent's id is known for a live wait only, and the address comes from the prompt's
  // screenshot, which a task's action may lack. Without a broker `focus` is undefined, which
  // counts as a failure below.
  const focus = await context.services.chromeBroker?.focusSessionChrome(session.id, {
    agentId: isLiveWait ? wait.agentId : undefined,
    url: prompt && 'screenshot' in prompt ? prompt.screenshot?.url : undefined,
  });
  if (focus?.ok) context.log.info(`[browser-wait] Opened Chrome tab ${subject}`, focus);
  else context.log.warn(`[browser-wait] Failed to open Chrome tab ${subject}`, focus);
  return focus?.ok ?? false;
}
