/*
 * Defines what a waiting form shows and what it sends back, both as unions told apart by their
 * type tag. A pending request is turned into form state on the way in; the tagged response later
 * selects one of the optional callbacks on the way out.
 */
import type { PermissionRequest, PermissionResponse } from '@ostral/core/agent/permission-request';
import type { UserInputResponse } from '@ostral/core/agent/user-input-request';
import type {
  BrowserWaitScreenshot,
  PendingUserActionRequest,
  SessionUserInputRequest,
} from '@ostral/core/sessions/pending-user-action-request';

/** The form that takes the place of free text while the agent waits. */
export type StructuredInputState =
  | { type: 'ask_user_question'; data: SessionUserInputRequest }
  | { type: 'permission_request'; data: PermissionRequest }
  | {
      type: 'browser_wait_for_user';
      data: { requestId: string; reason: string; screenshot?: BrowserWaitScreenshot };
    };

/**
 * The tag is added to the core response so that a single onResponse can take either kind and still
 * tell them apart.
 */
export type QuestionResponse = { type: 'ask_user_question' } & UserInputResponse;
export type PermissionDecision = { type: 'permission_request' } & PermissionResponse;
export type StructuredResponse = QuestionResponse | PermissionDecision;

/** Each rejects when the answer could not be delivered. */
export interface UserActionCallbacks {
  onRespondToUserInput?: (sessionId: string, requestId: string, response: QuestionResponse) => unknown;
  /**
   * Takes no separate request id, unlike its neighbours: the permission response carries requestId
   * itself.
   */
  onRespondToPermissionRequest?: (sessionId: string, response: PermissionDecision) => unknown;
  onContinueBrowserWaitForUser?: (sessionId: string, requestId: string) => unknown;
  onOpenBrowserWaitChromeTab?: (sessionId: string, requestId: string) => unknown;
}

/**
 * Questions and permissions keep their payload under a nested request, which is passed on as it
 * is. What remains after the two checks is a browser wait.
 */
export function toStructuredInputState(request: PendingUserActionRequest): StructuredInputState {
  if (request.type === 'ask_user_question') return { type: request.type, data: request.request };
  if (request.type === 'permission_request') return { type: request.type, data: request.request };
  // A browser wait has its fields at the top level, so the three that the form shows are picked
  // out by hand. A further field has to be added here and in the state type.
  const { requestId, reason, screenshot } = request;
  return { type: 'browser_wait_for_user', data: { requestId, reason, screenshot } };
}
