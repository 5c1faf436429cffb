/*
 * Lets a task's agent leave requests for the user, change them and withdraw them: a question to
 * answer or a step to do in the browser. Both kinds share one path to create or update and one to
 * delete, and differ in their wording and in the prompt they build. A request is found only if its
 * id, kind and task all match. Each change goes through the open-prompts functions, which inform
 * the windows, and is then persisted with the session. Failures come back as results for the
 * agent, not as exceptions.
 */
import {
  type BrowserWaitScreenshot,
  type DurablePendingUserActionRequest,
  findPendingUserActionRequest,
  isDurablePendingUserActionRequest,
} from '@ostral/core/sessions/pending-user-action-request';
import { generateMessageId } from '@ostral/core/transcript/message-id';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { openPrompt, removePendingUserActionRequestAndBroadcast } from './open-prompts';

/**
 * Names one existing request. The task id is compared with the one stored in the prompt, so that a
 * task cannot reach another's requests.
 */
export interface TaskRequestAddress {
  sessionId: string;
  taskId: string;
  requestId: string;
}

/** With a `requestId` the request of that id is updated; without one a new request is made. */
type TaskRequestUpsert = Omit<TaskRequestAddress, 'requestId'> & { requestId?: string };

export type TaskInputRequestInput = TaskRequestUpsert & { message: string };
export type TaskBrowserActionInput = TaskRequestUpsert & {
  reason: string;
  /**
   * Left out in an update, the earlier screenshot is kept.
   */
  screenshot?: BrowserWaitScreenshot;
};

/** A refusal's message goes to the agent as a tool error. */
export type TaskRequestResult = { ok: true; requestId: string } | { ok: false; message: string };

type Kind = DurablePendingUserActionRequest['type'];

/**
 * Words for the refusals, by kind of prompt. `tool` is the name that the agent is told to call for
 * a new request, so it has to match the tool's real name.
 */
const WORDING = {
  ask_user_question: {
    name: 'Task input request',
    tool: 'request_current_task_input_from_user',
    done: 'answered',
  },
  task_browser_action_request: {
    name: 'Task browser action request',
    tool: 'request_current_task_browser_action_from_user',
    done: 'completed',
  },
};

const refuse = (message: string): TaskRequestResult => ({ ok: false, message });

/**
 * Gives undefined for an unknown id, another kind or another task alike; the callers report them
 * all as stale.
 */
function findTaskRequest(
  session: SessionInstance,
  kind: Kind,
  taskId: string,
  requestId: string,
): DurablePendingUserActionRequest | undefined {
  const prompt = findPendingUserActionRequest(session, requestId);
  // The type alone is not enough: an agent's own question is an `ask_user_question` as well, but
  // has no `source` with a task id.
  if (prompt?.type !== kind || !isDurablePendingUserActionRequest(prompt)) return undefined;
  return (prompt.type === 'ask_user_question' ? prompt.source.taskId : prompt.taskId) === taskId
    ? prompt
    : undefined;
}

/**
 * Creates or updates a request. `build` makes the whole prompt anew and gets the previous one, if
 * there is one, to carry over what the input leaves out.
 */
function upsert(
  context: SessionContext,
  kind: Kind,
  input: TaskRequestUpsert,
  build: (
    ids: { sessionId: string; requestId: string },
    previous?: DurablePendingUserActionRequest,
  ) => DurablePendingUserActionRequest,
): TaskRequestResult {
  const { name, tool } = WORDING[kind];
  const session = context.sessions.resolve(input.sessionId);
  if (!session) return refuse(`${name} failed: session not found.`);
  // New requests can be made only for the task that the session is working on now.
  if (session.todoTaskId !== input.taskId)
    return refuse(`${name} failed: session is not attached to the current task.`);

  // A generated id finds no previous prompt, so the check below applies just to ids that the
  // caller gave. An id that is no longer open is refused, not created again, as the user may have
  // dealt with it already.
  const requestId = input.requestId || generateMessageId();
  const previous = findTaskRequest(session, kind, input.taskId, requestId);
  if (input.requestId && !previous)
    return refuse(`${name} is stale. Create a new request with ${tool} without request_id.`);
  // A prompt with the same id is replaced in the list, and the user is notified of an update just
  // as of a new request.
  openPrompt(context, session, build({ sessionId: session.id, requestId }, previous));
  context.persistSession(session);
  return { ok: true, requestId };
}

function remove(
  context: SessionContext,
  kind: Kind,
  { sessionId, taskId, requestId }: TaskRequestAddress,
): TaskRequestResult {
  const { name, done } = WORDING[kind];
  const session = context.sessions.resolve(sessionId);
  if (!session) return refuse(`${name} delete failed: session not found.`);
  if (!findTaskRequest(session, kind, taskId, requestId))
    return refuse(`${name} is stale. It may already be ${done}, deleted, or owned by another task.`);
  // Removed without answers, so what the user had typed into a question is kept in the chat's
  // draft.
  removePendingUserActionRequestAndBroadcast(context, session, requestId);
  context.persistSession(session);
  return { ok: true, requestId };
}

export function upsertTaskInputRequest(
  context: SessionContext,
  input: TaskInputRequestInput,
): TaskRequestResult {
  const { taskId, message } = input;
  // Makes a prompt with a single open question and no options. Its id is the same each time, so an
  // update under the same request id also keeps the id of the draft, and with it what the user has
  // typed so far.
  return upsert(context, 'ask_user_question', input, ({ sessionId, requestId }) => ({
    type: 'ask_user_question',
    requestId,
    source: { kind: 'task_input', taskId },
    request: {
      requestId,
      sessionId,
      threadId: sessionId,
      turnId: requestId,
      itemId: taskId,
      questions: [{ id: 'question_1', header: 'Question', question: message, options: [] }],
    },
  }));
}

export function upsertTaskBrowserActionRequest(
  context: SessionContext,
  input: TaskBrowserActionInput,
): TaskRequestResult {
  const type = 'task_browser_action_request';
  return upsert(context, type, input, ({ requestId }, previous) => {
    // The comparison of types lets the compiler see that `previous` can have a screenshot. If
    // neither has one, the key is left out of the prompt altogether.
    const screenshot = input.screenshot ?? (previous?.type === type ? previous.screenshot : undefined);
    return { type, requestId, taskId: input.taskId, reason: input.reason, ...(screenshot && { screenshot }) };
  });
}

export function deleteTaskInputRequest(
  context: SessionContext,
  address: TaskRequestAddress,
): TaskRequestResult {
  return remove(context, 'ask_user_question', address);
}

export function deleteTaskBrowserActionRequest(
  context: SessionContext,
  address: TaskRequestAddress,
): TaskRequestResult {
  return remove(context, 'task_browser_action_request', address);
}
