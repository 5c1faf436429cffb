import type { UserInputQuestion } from '../agent/user-input-request';
import type { SessionUserInputRequest } from './pending-user-action-request';

/** What is typed as an answer is a draft of its own, beside the chat's. No chat's id has a slash. */
export function answerDraftId(
  { sessionId, requestId }: Pick<SessionUserInputRequest, 'sessionId' | 'requestId'>,
  { question }: Pick<UserInputQuestion, 'question'>,
): string {
  return `${sessionId}/${requestId}/${question}`;
}

export function chatOfDraft(draftId: string): string {
  return draftId.replace(/\/.*/s, '');
}
