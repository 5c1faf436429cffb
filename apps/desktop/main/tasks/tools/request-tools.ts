/*
 * Gives the agent of one task the tools to ask its user for something: an answer in words, or a
 * step done in the browser. The session and task ids come from the context through the closure, so
 * the agent names only a request. An asking call first takes up the task through the task runner,
 * then writes the request through the session manager, and requestResult turns the outcome into
 * the tool's answer. Deleting goes straight to the session manager. Both lists pass through
 * refusingTaskId before they are returned.
 */
import { type SdkTool, tool } from '@ostral/claude-agent-sdk/tools';
import { mainLog } from '@ostral/shared/logging/logger';
import { errorResult, jsonResult, type ToolResult } from '@ostral/shared/session-tools/tool-result';
import { z } from 'zod';
import type { TaskRequestResult } from '../../sessions/prompts/task-requests';
import { refusingTaskId } from './bound-tool';
import type { TaskAttachedContext, TaskToolDeps } from './tool-deps';

const UPSERT_GUIDANCE =
  'Give no task id. Omit request_id to create a new request; pass that of an unresolved one to update it.';

const INPUT_DESCRIPTION = `Ask the user one free-form question that you need answered to go on with the current task. They may not have read this session, so make the question and the context of the decision self-contained, and open with a short checklist of what is done. The message renders as markdown.

${UPSERT_GUIDANCE}`;

const BROWSER_DESCRIPTION = `Ask the user to complete one action in the browser: a login, a CAPTCHA, a two-factor check, the choice of an account or another step on the page. This does not block: it leaves a lasting request and returns at once. Keep the reason short and self-contained, because it shows in a collapsed task card.

${UPSERT_GUIDANCE}`;

/**
 * An empty id fails validation here. upsertStatus depends on that, because it tells an update from
 * a creation by whether the id is truthy.
 */
const requestId = z.string().min(1).max(160);
const requestToUpdate = requestId
  .optional()
  .describe('An existing unresolved request to update. Omit it to create a new one.');

/**
 * The status follows from the call, not from what the session manager did: undefined gives
 * "created", and "r1" gives "updated". It is reported only for a result that is ok, so a refused
 * update is not announced as one.
 */
const upsertStatus = (givenId: string | undefined) => (givenId ? 'updated' : 'created');

/**
 * On failure only the message reaches the agent, as an error, and type and status are dropped.
 * Deletions pass no status.
 */
function requestResult(type: string, result: TaskRequestResult, status?: string): ToolResult {
  return result.ok ? jsonResult({ type, request_id: result.requestId, status }) : errorResult(result.message);
}

export function createCurrentTaskInputTools(
  { sessionId, taskId }: TaskAttachedContext,
  { sessionManager, taskRunner }: TaskToolDeps,
): SdkTool[] {
  return [
    tool(
      'request_current_task_input_from_user',
      INPUT_DESCRIPTION,
      {
        message: z
          .string()
          .min(1)
          .max(4000)
          .describe(
            'A self-contained markdown question that the user must answer before the task can go on. Open with a short checklist of what is done ("✅" bullets or check boxes).',
          ),
        request_id: requestToUpdate,
      },
      async ({ message, request_id: id }) => {
        // Awaited before the write: if taking up the task throws, no request is left behind for
        // it.
        await taskRunner.takeUp({ taskId, sessionId });
        const result = sessionManager.upsertTaskInputRequest({ sessionId, taskId, message, requestId: id });
        return requestResult('task_input_request', result, upsertStatus(id));
      },
    ),
    tool(
      'delete_current_task_input_request',
      'Delete an unresolved input request of the current task that is stale, superseded or no longer needed. Give no task id.',
      { request_id: requestId.describe('An id returned by request_current_task_input_from_user.') },
      async ({ request_id: id }) =>
        requestResult(
          'task_input_request_deleted',
          sessionManager.deleteTaskInputRequest({ sessionId, taskId, requestId: id }),
        ),
    ),
  ].map(refusingTaskId);
}

export function createCurrentTaskBrowserActionTools(
  { sessionId, taskId }: TaskAttachedContext,
  { sessionManager, taskRunner }: TaskToolDeps,
): SdkTool[] {
  const logLine = (event: string) => `[task-browser-action] ${event} session=${sessionId} task=${taskId}`;

  // Success is logged by its status, such as "request created", but failure by its step, "upsert
  // failed", since nothing was created or updated then.
  function logOutcome(step: 'upsert' | 'delete', status: string, result: TaskRequestResult): void {
    if (result.ok) mainLog.info(`${logLine(`request ${status}`)} request=${result.requestId}`);
    else mainLog.warn(`${logLine(`${step} failed`)}: ${result.message}`);
  }

  /** The request is worth making without a picture. */
  async function captureTaskBrowserActionScreenshot() {
    // A rejected capture is logged and becomes null, so the error does not reach the handler and
    // the request still goes out.
    const screenshot = await sessionManager
      .captureSessionChromeScreenshot(sessionId)
      .catch((error: unknown) => {
        mainLog.warn(`Failed to capture task browser action screenshot for session ${sessionId}:`, error);
        return null;
      });
    // A failed capture is logged twice: the warning carries the error, and this line then says
    // captured=false.
    mainLog.info(`${logLine('screenshot capture completed')} captured=${screenshot !== null}`);
    // The upsert takes a missing picture as undefined, so the null that marks a failure ends here.
    return screenshot ?? undefined;
  }

  return [
    tool(
      'request_current_task_browser_action_from_user',
      BROWSER_DESCRIPTION,
      {
        reason: z
          .string()
          .min(1)
          .max(1000)
          .describe(
            'The browser action that the user must complete before the task can go on: short and self-contained.',
          ),
        request_id: requestToUpdate,
      },
      async ({ reason, request_id: id }) => {
        mainLog.info(
          logLine(`request_current_task_browser_action_from_user ${id ? 'update' : 'create'} requested`),
        );
        // The capture runs on updates as well as on new requests. It comes before takeUp, so the
        // picture is taken before that step can change anything.
        const screenshot = await captureTaskBrowserActionScreenshot();
        await taskRunner.takeUp({ taskId, sessionId });
        const result = sessionManager.upsertTaskBrowserActionRequest({
          sessionId,
          taskId,
          reason,
          screenshot,
          requestId: id,
        });
        logOutcome('upsert', upsertStatus(id), result);
        return requestResult('task_browser_action_request', result, upsertStatus(id));
      },
    ),
    tool(
      'delete_current_task_browser_action_request',
      'Delete an unresolved browser-action request of the current task that is stale, superseded or no longer needed. Give no task id.',
      { request_id: requestId.describe('An id returned by request_current_task_browser_action_from_user.') },
      async ({ request_id: id }) => {
        mainLog.info(`${logLine('delete requested')} request=${id}`);
        // Unlike the asking tool, this neither takes up the task nor captures a picture, as
        // withdrawing a request needs neither.
        const result = sessionManager.deleteTaskBrowserActionRequest({ sessionId, taskId, requestId: id });
        logOutcome('delete', 'deleted', result);
        return requestResult('task_browser_action_request_deleted', result);
      },
    ),
  ].map(refusingTaskId);
}
