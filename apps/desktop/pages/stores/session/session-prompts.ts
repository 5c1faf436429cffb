/*
 * Carries the user's decisions about an agent's prompts, and about a message that is held back, to
 * the main process over `rpc`. Each call first turns the handle it is given, or the failure kept
 * in the store, into the id of a session. The answers in `promptAnswers` let errors through to
 * their caller, while the two functions for a precondition failure catch those of the call. Drafts
 * and toasts that belong to a prompt are cleared only once the main process has accepted the
 * reply.
 */
import type { PermissionResponse } from '@ostral/core/agent/permission-request';
import type { UserInputResponse } from '@ostral/core/agent/user-input-request';
import { answerDraftId } from '@ostral/core/sessions/answer-draft';
import { rpc } from '../../bridge-client/requests';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';
import { getWorkspaceId } from '../workspace/workspace-state';
import { browserWaitToastId } from './browser-wait-toast';
import { cancelDraftSave, flushDraftSaves, returnToDraft, setInput } from './session-drafts';
import { reportFailure, showFailure } from './session-failures';
import { sessionIdOf } from './session-handles';
import { useSessionStore } from './session-state';

/**
 * Turns a reply of false into a rejection, so that an answer which came too late fails just as a
 * broken call does.
 */
function requireActive(accepted: boolean, kind: string, requestId: string): void {
  if (!accepted) throw new Error(`${kind} request ${requestId} is no longer active`);
}

/**
 * Reads and clears the failure in one synchronous step, so a second press finds null and sends
 * nothing. The workspace is noted here too, since the window may have moved on before the reply
 * comes.
 */
function takePreconditionFailure() {
  const { preconditionFailure: failure } = useSessionStore.getState();
  useSessionStore.setState({ preconditionFailure: null });
  return failure && { sessionId: failure.sessionId, workspaceId: getWorkspaceId() ?? undefined };
}

/** The user's answers to the agent's prompts. They reject, so that the prompt can show its own error. */
export const promptAnswers = {
  async respondToUserInput(handle: string, requestId: string, response: UserInputResponse): Promise<void> {
    const params = { sessionId: sessionIdOf(handle), requestId, response };
    // Only questions with at least one answer count: `{ q1: { answers: ['Yes'] }, q2: { answers:
    // [] } }` gives `['q1']`, and the draft of q2 is left alone.
    const answered = Object.keys(response.answers).filter((id) => response.answers[id]?.answers.length);
    const draftIds = answered.map((id) => answerDraftId(params, { id }));
    // The main process ends their drafts, which a late save would begin anew.
    for (const draftId of draftIds) cancelDraftSave(draftId);
    requireActive(await rpc('session.respondToUserInput', params), 'User input', requestId);
    // Reached only after acceptance. When the call rejects, the typed words stay in the store for
    // another try.
    for (const draftId of draftIds) setInput(draftId, '');
  },

  async respondToPermissionRequest(handle: string, response: PermissionResponse): Promise<void> {
    const params = { sessionId: sessionIdOf(handle), ...response };
    requireActive(await rpc('session.respondToPermissionRequest', params), 'Permission', response.requestId);
  },

  async continueBrowserWaitForUser(handle: string, requestId: string): Promise<void> {
    const params = { sessionId: sessionIdOf(handle), requestId };
    requireActive(await rpc('session.continueBrowserWaitForUser', params), 'Browser wait', requestId);
    appToast.dismiss(browserWaitToastId(requestId));
  },

  async refuseRequest(handle: string, requestId: string): Promise<void> {
    const sessionId = sessionIdOf(handle);
    // The reply is not looked at, so refusing a request that has already ended does not reject on
    // that account.
    await rpc('session.refuseRequest', { sessionId, requestId });
  },

  async openBrowserWaitChromeTab(handle: string, requestId: string): Promise<void> {
    const sessionId = sessionIdOf(handle);
    const attributes = { 'session.id': sessionId, 'browser_wait.request_id': requestId };
    rendererErrorReporter.info('browser_wait.open_chrome_tab.requested', attributes);
    try {
      const opened = await rpc('session.openBrowserWaitChromeTab', { sessionId, requestId });
      rendererErrorReporter.info('browser_wait.open_chrome_tab.result', { ...attributes, opened });
      // Thrown inside the `try`, so that a tab which did not open is reported and passed on like a
      // failed call.
      if (!opened) throw new Error('Could not open the browser tab. Try using the Chrome window directly.');
    } catch (error) {
      rendererErrorReporter.reportError('browser_wait.open_chrome_tab.failed', error, attributes);
      throw error;
    }
  },
};

export async function retryPreconditionFailure(): Promise<void> {
  const params = takePreconditionFailure();
  if (!params) return;
  await rpc('session.retryPreconditionFailure', params).catch((error: unknown) =>
    showFailure('Failed to retry precondition failure', error, 'Failed to send message'),
  );
}

export async function dismissPreconditionFailure(): Promise<void> {
  const params = takePreconditionFailure();
  if (!params) return;
  // Goes before the call because the main process changes the stored draft as well.
  flushDraftSaves();
  try {
    const { message, files } = await rpc('session.dismissPreconditionFailure', params);
    // Another workspace may be shown by now. The draft is stored in any case.
    if (message !== undefined && useSessionStore.getState().sessions.has(params.sessionId))
      returnToDraft(params.sessionId, message, files);
  } catch (error) {
    reportFailure('Failed to dismiss precondition failure', error);
  }
}
