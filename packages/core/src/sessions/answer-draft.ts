import type { UserInputQuestion } from '../agent/user-input-request';
import type { SessionUserInputRequest } from './pending-user-action-request';

/**
 * What is typed as an answer is a draft of its own, beside the chat's, however the agent rewords its question meanwhile.
 * No chat's id has a slash.
 */
export function answerDraftId(
  { sessionId, requestId }: Pick<SessionUserInputRequest, 'sessionId' | 'requestId'>,
  { id }: Pick<UserInputQuestion, 'id'>,
): string {
  return `${sessionId}/${requestId}/${id}`;
}

export function chatOfDraft(draftId: string): string {
  return draftId.replace(/\/.*/s, '');
}
