/*
 * Turns what a session waits for, such as a sign-in, a question, a permission or a browser step,
 * into items for the review queue. Each request is first summarised by its type, and the summary
 * then feeds the longer explanation, so both use the same words. The items point to the task,
 * where the user answers.
 */
import type { PendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import type { AuthElicitationView } from '@ostral/core/sessions/session-runtime-projection';
import type { TodoTask } from '@ostral/core/tasks/task';
import type { AttentionItem, ReviewItemSummary, TaskAttentionReviewItem } from './review-item';

function summarizeTaskAttentionItem(item: AttentionItem): ReviewItemSummary {
  if (item.type === 'auth') {
    // The target is the most specific name at hand: the email, then the workspace, then the
    // display name. An error text replaces the default message whatever the status is.
    const { sourceName, displayName, email, workspace, status, error } = item.request;
    const hasFailed = status === 'failed';
    return {
      title: `${sourceName} connection card`,
      target: email ?? workspace ?? displayName,
      subject: hasFailed ? 'Connection failed' : 'Connection required',
      message: error ?? `${displayName} needs a connected account before Ostral can continue.`,
      statusLabel: hasFailed ? 'Connection failed' : 'Needs connection',
      responseLabel: 'Open the task to reconnect',
    };
  }
  // Only the first question is quoted. With three, the subject reads "Question 1 of 3"; an empty
  // list falls back to the default message.
  if (item.type === 'ask_user_question') {
    const { questions } = item.request;
    return {
      title: 'Question card',
      target: null,
      subject: questions.length > 1 ? `Question 1 of ${questions.length}` : 'Question',
      message: questions[0]?.question ?? 'Ostral needs an answer before it can continue.',
      statusLabel: 'Needs answer',
      responseLabel: 'Open the task to answer',
    };
  }
  if (item.type === 'permission_request') {
    return {
      title: 'Permission card',
      target: null,
      subject: 'Permission',
      message: item.request.description,
      statusLabel: 'Needs permission',
      responseLabel: 'Open the task to allow or deny it',
    };
  }
  // The remaining type is the browser step. An empty reason also gets the default text, because of
  // || instead of ??.
  return {
    title: 'Browser action card',
    target: null,
    subject: 'Browser waiting',
    message: item.reason || 'Ostral needs you to finish a step in the browser.',
    statusLabel: 'Needs action',
    responseLabel: 'Open the task to continue',
  };
}

function taskAttentionExplanation(item: AttentionItem, { target, message }: ReviewItemSummary): string {
  // Adds a full stop only where the text doesn't already end in a sentence mark, as more sentences
  // may follow: "Pick a date" becomes "Pick a date." but "Which date?" stays.
  const sentence = (message ?? '').trim().replace(/(?<![.!?…])$/, '.');
  if (item.type === 'auth') return target ? `Account: ${target}. ${sentence}` : sentence;
  const count = item.type === 'ask_user_question' ? item.request.questions.length : 1;
  return count > 1 ? `${sentence} ${count} questions need answers.` : sentence;
}

/** What a task's session is waiting for. */
export function buildTaskAttentionItems(
  task: TodoTask,
  sessionId: string,
  prompts: readonly PendingUserActionRequest[] = [],
  authRequests: readonly AuthElicitationView[] = [],
): TaskAttentionReviewItem[] {
  // Sign-ins come before prompts, and those with any status but pending or failed are left out.
  // Nothing is sorted here.
  const open: AttentionItem[] = [
    ...authRequests
      .filter(({ status }) => status === 'pending' || status === 'failed')
      .map((request) => ({ type: 'auth' as const, request })),
    ...prompts,
  ];
  return open.map((attentionItem) => {
    const isAuth = attentionItem.type === 'auth';
    const summary = summarizeTaskAttentionItem(attentionItem);
    // The session id in front keeps equal request ids of two sessions apart. A task time that
    // can't be parsed becomes 0, since NaN would break comparisons by time.
    return {
      kind: 'task-attention',
      id: `${sessionId}:${isAuth ? attentionItem.request.requestId : attentionItem.requestId}`,
      sessionId,
      // A prompt carries no time of its own.
      sortTimestampMs: isAuth ? attentionItem.request.createdAt : Date.parse(task.updatedAt) || 0,
      task,
      attentionItem,
      summary,
      overview: { title: summary.statusLabel, body: taskAttentionExplanation(attentionItem, summary) },
    };
  });
}
