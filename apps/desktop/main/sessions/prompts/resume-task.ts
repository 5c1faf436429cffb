/*
 * Tells a task's agent that the user has answered its question or finished its browser step. The
 * two exported functions turn the prompt into a readable message and a structured event, which
 * also lists what the same task still has open. The shared resumeTask then closes the prompt,
 * saves the session and sends both. If the send fails, it restores the typed answers and the
 * prompt, so that the user can try again, and resolves to false.
 */
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import type { UserInputResponse } from '@ostral/core/agent/user-input-request';
import { answerDraftId } from '@ostral/core/sessions/answer-draft';
import {
  type DurablePendingUserActionRequest,
  isTaskBrowserActionRequest,
  isTaskInputAskUserQuestionRequest,
  type TaskBrowserActionRequest,
  type TaskInputAskUserQuestionRequest,
} from '@ostral/core/sessions/pending-user-action-request';
import { withoutSpecialTags } from '@ostral/core/text/quoted-text';
import { setSessionDraft } from '@ostral/shared/config/drafts';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { openPrompt, removePendingUserActionRequestAndBroadcast } from './open-prompts';

/**
 * What differs between the kinds of prompt. `kind` is for the log, `message` is the text that is
 * sent, and `event` goes along as JSON in a context block. `answers` is left out when the prompt
 * had no question.
 */
interface Ending extends Partial<UserInputResponse> {
  kind: string;
  message: string;
  event: object;
}

/** Closes the prompt and tells the agent how it ended. Both come back, prompt and answer, when the agent cannot be told. */
async function resumeTask(
  context: SessionContext,
  session: SessionInstance,
  prompt: DurablePendingUserActionRequest,
  { kind, message, event, answers = {} }: Ending,
): Promise<boolean> {
  // Closed and saved before the send, so that the session no longer holds the prompt when the
  // message goes out.
  removePendingUserActionRequestAndBroadcast(context, session, prompt.requestId, answers);
  context.persistSession(session);
  try {
    const block = createOstralContextBlock(
      'resolved_events',
      `<resolved_events>\n${withoutSpecialTags(JSON.stringify(event, null, 2))}\n</resolved_events>`,
    );
    const { isUnsent, blockedReason } = await context.sendMessage(session.id, message, undefined, undefined, {
      internalCaller: true,
      modelContextBlocks: [block],
    });
    // A blocked message is reported in the result and not thrown. The throw brings it to the same
    // recovery as a failed send.
    if (isUnsent) throw new Error(blockedReason);
    return true;
  } catch (error) {
    context.log.warn(`Failed to resume ${kind} request ${prompt.requestId}:`, error);
    // Closing the prompt has cleared these drafts. Several texts for one question come back as
    // lines of one draft: `a` and `b` become two lines. This is done before the prompt reopens, so
    // that its text is there when the windows hear of it.
    for (const [id, { answers: texts }] of Object.entries(answers))
      setSessionDraft(
        answerDraftId({ sessionId: session.id, requestId: prompt.requestId }, { id }),
        texts.join('\n'),
      );
    // The same prompt with the same id, so the restored drafts belong to it again. The user is
    // notified once more.
    openPrompt(context, session, prompt);
    context.persistSession(session);
    return false;
  }
}

export function respondToTaskInputRequest(
  context: SessionContext,
  session: SessionInstance,
  prompt: TaskInputAskUserQuestionRequest,
  response: UserInputResponse,
): Promise<boolean> {
  const { requestId, request, source } = prompt;
  const question = request.questions[0]?.question ?? 'Task input request';
  // Joins the texts of all questions, trimmed and without blank ones: ` Friday ` and an empty text
  // give `Friday`. With nothing left, the agent is told so in words. The untrimmed answers are
  // passed on separately, for the drafts.
  const answer =
    Object.values(response.answers)
      .flatMap(({ answers }) => answers.map((text) => text.trim()))
      .filter(Boolean)
      .join('\n') || '(No answer provided.)';
  // Collected before resumeTask closes the prompt, which is therefore still in the list and has to
  // be left out by its id. Questions of other tasks are not mentioned.
  const remainingRequests = session.pendingUserActionRequests
    .filter(isTaskInputAskUserQuestionRequest)
    .filter((other) => other.source.taskId === source.taskId && other.requestId !== requestId)
    .map((other) => ({ requestId: other.requestId, question: other.request.questions[0]?.question ?? '' }));
  return resumeTask(context, session, prompt, {
    kind: 'task input',
    answers: response.answers,
    message: `Task input answered.\n\nQuestion: ${question}\n\nAnswer: ${answer}`,
    event: {
      type: 'task_input_response',
      requestId,
      taskId: source.taskId,
      question,
      answer,
      remainingRequests,
    },
  });
}

export function completeTaskBrowserActionRequest(
  context: SessionContext,
  session: SessionInstance,
  prompt: TaskBrowserActionRequest,
): Promise<boolean> {
  const { requestId, taskId, reason } = prompt;
  const remainingRequests = session.pendingUserActionRequests
    .filter(isTaskBrowserActionRequest)
    .filter((other) => other.taskId === taskId && other.requestId !== requestId)
    .map((other) => ({ requestId: other.requestId, reason: other.reason }));
  // There are no answers to hand over, so after a failed send just the prompt is restored.
  return resumeTask(context, session, prompt, {
    kind: 'task browser action',
    message: `Browser action completed.\n\nAction: ${reason}`,
    event: { type: 'task_browser_action_completed', requestId, taskId, reason, remainingRequests },
  });
}
