/*
 * Models the prompts that a session holds open for the user, and the operations on a list of them.
 * Prompts are told apart by `type` and matched by `requestId`. The list functions leave their
 * input array as it is and return a new one; only the replacing function writes to its container.
 * Storing and loading go through the same reduction, so a prompt that would not be stored is not
 * restored either.
 */
import type { PermissionRequest } from '../agent/permission-request';
import type { UserInputRequest } from '../agent/user-input-request';

export interface BrowserWaitScreenshot {
  /** A data URL. */
  src: string;
  alt: string;
  /** The page's address, at which it can be opened anew. */
  url?: string;
  label?: string;
  width?: number;
  height?: number;
}

export type SessionUserInputRequest = UserInputRequest & { sessionId: string };
export type SessionPermissionRequest = PermissionRequest & { sessionId: string };

interface TaskInputSource {
  kind: 'task_input';
  taskId: string;
}

export interface AskUserQuestionUserActionRequest {
  type: 'ask_user_question';
  requestId: string;
  request: SessionUserInputRequest;
  /** Absent for the agent's own questions. */
  source?: TaskInputSource;
}

/**
 * Making `source` required is what turns a question into a durable one.
 */
export type TaskInputAskUserQuestionRequest = AskUserQuestionUserActionRequest & { source: TaskInputSource };

export interface PermissionUserActionRequest {
  type: 'permission_request';
  requestId: string;
  request: SessionPermissionRequest;
}

export interface BrowserWaitUserActionRequest {
  type: 'browser_wait_for_user';
  requestId: string;
  reason: string;
  screenshot: BrowserWaitScreenshot;
}

export interface TaskBrowserActionRequest {
  type: 'task_browser_action_request';
  requestId: string;
  taskId: string;
  reason: string;
  screenshot?: BrowserWaitScreenshot;
}

/** An open prompt of a session. */
export type PendingUserActionRequest =
  | AskUserQuestionUserActionRequest
  | PermissionUserActionRequest
  | BrowserWaitUserActionRequest
  | TaskBrowserActionRequest;

/** The prompts that outlive a turn and a restart. */
export type DurablePendingUserActionRequest = TaskInputAskUserQuestionRequest | TaskBrowserActionRequest;

export function isAskUserQuestionUserActionRequest(
  request: PendingUserActionRequest,
): request is AskUserQuestionUserActionRequest {
  return request.type === 'ask_user_question';
}

export function isTaskInputAskUserQuestionRequest(
  request: PendingUserActionRequest,
): request is TaskInputAskUserQuestionRequest {
  // A question without a source gives undefined here, so the agent's own questions do not count as
  // durable.
  return isAskUserQuestionUserActionRequest(request) && request.source?.kind === 'task_input';
}

export function isTaskBrowserActionRequest(
  request: PendingUserActionRequest,
): request is TaskBrowserActionRequest {
  return request.type === 'task_browser_action_request';
}

export function isDurablePendingUserActionRequest(
  request: PendingUserActionRequest,
): request is DurablePendingUserActionRequest {
  return isTaskInputAskUserQuestionRequest(request) || isTaskBrowserActionRequest(request);
}

/**
 * Copies the request and its screenshot or source, but the nested `request` object stays shared
 * with the original, so it must not be changed in place.
 */
function cloneRequest(request: PendingUserActionRequest): PendingUserActionRequest {
  // An optional screenshot may be absent or undefined, hence both checks. No member of the union
  // declares both a screenshot and a source, so returning early skips nothing.
  if ('screenshot' in request && request.screenshot)
    return { ...request, screenshot: { ...request.screenshot } };
  if ('source' in request && request.source) return { ...request, source: { ...request.source } };
  return { ...request };
}

export function clonePendingUserActionRequests(
  requests: readonly PendingUserActionRequest[],
): PendingUserActionRequest[] {
  return requests.map(cloneRequest);
}

export function replacePendingUserActionRequests(
  container: { pendingUserActionRequests: PendingUserActionRequest[] },
  requests: readonly PendingUserActionRequest[],
): void {
  container.pendingUserActionRequests = clonePendingUserActionRequests(requests);
}

/** The durable prompts, reduced to the fields that are stored. */
export function materializePersistedPendingUserActionRequests(
  requests: readonly PendingUserActionRequest[],
): DurablePendingUserActionRequest[] {
  // Fields are picked by name, so a new field of a durable prompt is lost on storing until it is
  // added here.
  return requests.filter(isDurablePendingUserActionRequest).map((durable) => {
    if (durable.type === 'ask_user_question') {
      const { type, requestId, request, source } = durable;
      return { type, requestId, request, source: { ...source } };
    }
    const { type, requestId, taskId, reason, screenshot } = durable;
    // Without a screenshot the key is left out altogether, not set to undefined.
    return { type, requestId, taskId, reason, ...(screenshot && { screenshot: { ...screenshot } }) };
  });
}

export function hydratePersistedPendingUserActionRequests(
  stored: readonly PendingUserActionRequest[] | undefined,
): PendingUserActionRequest[] {
  // Anything but an array gives an empty list. Empty entries go first, since the type checks would
  // throw on null.
  return Array.isArray(stored) ? materializePersistedPendingUserActionRequests(stored.filter(Boolean)) : [];
}

/** A request that is in the list already keeps its place. */
export function upsertPendingUserActionRequest(
  requests: readonly PendingUserActionRequest[],
  request: PendingUserActionRequest,
): PendingUserActionRequest[] {
  const index = requests.findIndex(({ requestId }) => requestId === request.requestId);
  // With ids a, b, c, a new b has index 1 and takes the second place; d has index -1 and is
  // appended. Without the check, `with(-1)` would overwrite the last request.
  return clonePendingUserActionRequests(index < 0 ? [...requests, request] : requests.with(index, request));
}

export function removePendingUserActionRequest(
  requests: readonly PendingUserActionRequest[],
  requestId: string,
): PendingUserActionRequest[] {
  // An unknown id removes nothing, but the result is still a new list.
  return clonePendingUserActionRequests(requests.filter((request) => request.requestId !== requestId));
}

export function findPendingUserActionRequest(
  container: { pendingUserActionRequests: readonly PendingUserActionRequest[] },
  requestId: string,
): PendingUserActionRequest | null {
  const request = container.pendingUserActionRequests.find((open) => open.requestId === requestId);
  // The caller gets a copy, so setting its fields does not alter the container's list.
  return request ? cloneRequest(request) : null;
}
