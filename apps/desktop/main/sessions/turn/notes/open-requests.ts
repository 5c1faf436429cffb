/*
 * Lists the requests to the user that are still open in the task list, for chats that belong to a
 * task. The agent can compare them with the user's message and delete those that it settles.
 */
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { isDurablePendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { withoutSpecialTags } from '@ostral/core/text/quoted-text';
import type { SessionInstance } from '../../session-instance';
import type { Note } from './note';

/** A message of the user's may answer what the agent asked, which would then be answered and acted on once more. */
export function describeOpenRequests({
  todoTaskId,
  pendingUserActionRequests,
}: SessionInstance): Note | undefined {
  if (!todoTaskId) return undefined;
  // Of a question request only the first question is shown. The request_id goes along so that the
  // agent can say which one to delete.
  const open = pendingUserActionRequests
    .filter(isDurablePendingUserActionRequest)
    .map((request) =>
      request.type === 'ask_user_question'
        ? { request_id: request.requestId, question: request.request.questions[0]?.question }
        : { request_id: request.requestId, browser_action: request.reason },
    );
  // An empty list is told too: otherwise the agent could take a request from earlier in the chat
  // for one that still waits.
  const text =
    open.length === 0
      ? 'None of your requests is open in the task list. Any that you made was answered or dismissed.'
      : `These of your requests are still open in the task list. Any other was answered or dismissed. If one is answered by now, or no longer needed, delete it with \`mcp__tasks__delete_current_task_input_request\` or \`mcp__tasks__delete_current_task_browser_action_request\`.\n${withoutSpecialTags(JSON.stringify(open, null, 2))}`;
  const content = `<open_requests>\n${text}\n</open_requests>`;
  return { contextBlocks: [createOstralContextBlock('open_requests', content)] };
}
