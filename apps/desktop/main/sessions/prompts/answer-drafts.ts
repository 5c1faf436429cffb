/*
 * Moves text that was typed into a question's own draft to the draft of its chat, once the
 * question can no longer take it. This happens for a single request as it closes, when the drafts
 * of answered questions are cleared instead, and for all listed sessions at the start, when the
 * drafts of open questions stay where they are.
 */
import type { UserInputResponse } from '@ostral/core/agent/user-input-request';
import { answerDraftId, chatOfDraft } from '@ostral/core/sessions/answer-draft';
import {
  isAskUserQuestionUserActionRequest,
  type SessionUserInputRequest,
} from '@ostral/core/sessions/pending-user-action-request';
import { getAllSessionDrafts, setSessionDraft } from '@ostral/shared/config/drafts';
import { addToDraft } from '../metadata/add-to-draft';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

/** What was typed into a question that goes without an answer stands in the chat's message field. */
export function closeAnswers(
  context: Pick<SessionContext, 'events'>,
  session: SessionInstance,
  request: SessionUserInputRequest,
  answers: UserInputResponse['answers'],
): void {
  const unanswered: string[] = [];
  for (const question of request.questions) {
    const draftId = answerDraftId(request, question);
    // The length of the list decides, not the text in it: a list with one blank string counts as
    // an answer, an empty list or a missing entry does not.
    if (answers[question.id]?.answers.length) setSessionDraft(draftId, '');
    else unanswered.push(draftId);
  }
  if (unanswered.length > 0) addToDraft(context, session, unanswered);
}

/** For the start: the agents' own questions have ended with the application. */
export function returnAnswers(context: SessionContext): void {
  // A chat's own draft goes by the chat's id, which chatOfDraft gives back unchanged. What remains
  // here are the drafts of answers.
  const answers = [...getAllSessionDrafts().keys()].filter((id) => chatOfDraft(id) !== id);
  for (const session of context.sessions.list()) {
    const open = session.pendingUserActionRequests
      .filter(isAskUserQuestionUserActionRequest)
      .flatMap(({ request }) => request.questions.map((question) => answerDraftId(request, question)));
    const left = answers.filter((id) => chatOfDraft(id) === session.id && !open.includes(id));
    if (left.length > 0) addToDraft(context, session, left);
  }
}
