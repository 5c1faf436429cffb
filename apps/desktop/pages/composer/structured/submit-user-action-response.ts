/*
 * Delivers the user's answers to the agent's open request and deals with the failures, so that the
 * forms need no error handling of their own. The builder binds one session and one pending request
 * into a set of handlers. Question and permission answers go through a shared submit function that
 * reports success as a boolean, while continuing, refusing and opening the tab each handle their
 * errors in their own way.
 */
import type { PendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { showFailure } from '../../stores/session/session-failures';
import { promptAnswers } from '../../stores/session/session-prompts';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';
import type { StructuredResponse, UserActionCallbacks } from './structured-input';

/**
 * Message and error type for the reporter, by response type. The const assertion keeps each pair a
 * tuple, so destructuring it gives two definite strings.
 */
const FAILURES = {
  ask_user_question: ['Failed to submit user action request response', 'user_action_request_response_failed'],
  permission_request: ['Failed to submit permission response', 'permission_response_failed'],
} as const;

/** Answers whether the response was delivered, and never rejects. One of another type than the request is dropped. */
export async function submitUserActionResponse(
  pending: PendingUserActionRequest | null | undefined,
  response: StructuredResponse,
  { onRespondToUserInput, onRespondToPermissionRequest }: UserActionCallbacks,
): Promise<boolean> {
  // A browser wait has no nested request, so the second test rules it out and lets sessionId be
  // read below. Nothing is reported for a mismatch; the caller just gets false.
  if (!pending || !('request' in pending) || pending.type !== response.type) return false;
  const { sessionId } = pending.request;
  try {
    // Each branch also asks for its callback. Without one the answer went nowhere, so the result
    // is false, though nothing threw. The await has to stay inside the try, or a rejected delivery
    // would escape the catch.
    if (response.type === 'ask_user_question' && onRespondToUserInput)
      await onRespondToUserInput(sessionId, pending.requestId, response);
    else if (response.type === 'permission_request' && onRespondToPermissionRequest)
      await onRespondToPermissionRequest(sessionId, response);
    else return false;
    return true;
  } catch (error) {
    // The failure goes to the error reporter with its ids and no message is shown from here. The
    // false result is what tells the form.
    const [message, errorType] = FAILURES[response.type];
    rendererErrorReporter.reportError(message, error, {
      'error.type': errorType,
      session_id: sessionId,
      request_id: pending.requestId,
    });
    return false;
  }
}

export interface StructuredInputHandlers {
  onResponse: (response: StructuredResponse) => Promise<boolean>;
  onBrowserWaitContinue: () => void;
  onRefuse: () => void;
  onBrowserWaitOpenChrome?: () => void;
}

/** What the forms and chips call to answer a session's open request. */
export function buildStructuredInputHandlers(
  sessionId: string,
  pending: PendingUserActionRequest,
  callbacks: UserActionCallbacks,
): StructuredInputHandlers {
  const { onContinueBrowserWaitForUser, onOpenBrowserWaitChromeTab } = callbacks;

  // With no callback given, the optional call yields undefined and this simply resolves. A failure
  // is reported and then swallowed, since onBrowserWaitContinue returns void and its callers have
  // no promise to handle.
  async function continueWait(): Promise<void> {
    try {
      await onContinueBrowserWaitForUser?.(sessionId, pending.requestId);
    } catch (error) {
      rendererErrorReporter.reportError('Failed to continue browser wait', error, {
        'error.type': 'browser_wait_continue_failed',
      });
    }
  }

  // Refusing goes through the prompt store and not through the callbacks, so it works for
  // whichever type of request is pending. A rejection is shown to the user.
  async function refuse(): Promise<void> {
    await promptAnswers
      .refuseRequest(sessionId, pending.requestId)
      .catch((error: unknown) => showFailure('Failed to refuse a request', error, 'Could not refuse this'));
  }

  async function openTab(): Promise<void> {
    try {
      await onOpenBrowserWaitChromeTab?.(sessionId, pending.requestId);
    } catch (error) {
      // A thrown value that is not an Error has no message to rely on, so the toast falls back to
      // a hint that names the way round.
      appToast.error('Could not open browser tab', {
        description: error instanceof Error ? error.message : 'Try using the Chrome window directly.',
      });
    }
  }

  return {
    // The handlers close over this pending request, so they have to be built again when another
    // one takes its place. The tab handler is left undefined when its callback is missing, which
    // lets a form see that opening is not on offer.
    onResponse: (response) => submitUserActionResponse(pending, response, callbacks),
    onBrowserWaitContinue: continueWait,
    onRefuse: refuse,
    onBrowserWaitOpenChrome: onOpenBrowserWaitChromeTab && openTab,
  };
}
