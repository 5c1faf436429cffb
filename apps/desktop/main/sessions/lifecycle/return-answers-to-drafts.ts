/*
 * Moves what was typed into a question that is no longer open to the end of its chat's own message
 * draft, and empties the answer's draft. Drafts that lead to no known chat stay as they are.
 */
import { answerDraftId, chatOfDraft } from '@ostral/core/sessions/answer-draft';
import { isAskUserQuestionUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { getAllSessionDrafts, getSessionDraft, setSessionDraft } from '@ostral/shared/config/drafts';
import type { SessionContext } from '../session-context';

/** An agent's question ends with the application. What the user has typed into it is theirs to send. */
export function returnAnswersToDrafts({ sessions }: SessionContext): void {
  for (const [draftId, text] of getAllSessionDrafts()) {
    const session = sessions.get(chatOfDraft(draftId));
    if (!session || session.id === draftId) continue;
    const open = session.pendingUserActionRequests
      .filter(isAskUserQuestionUserActionRequest)
      .flatMap(({ request }) => request.questions.map((question) => answerDraftId(request, question)));
    if (open.includes(draftId)) continue;
    // The chat's draft is read anew in each round: with answers A and B for one chat, the second
    // round finds A there and adds B after a blank line.
    setSessionDraft(session.id, [getSessionDraft(session.id), text].filter(Boolean).join('\n\n'));
    setSessionDraft(draftId, '');
  }
}
