import { answerDraftId, chatOfDraft } from '@ostral/core/sessions/answer-draft';
import { isAskUserQuestionUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { getAllSessionDrafts, getSessionDraft, setSessionDraft } from '@ostral/shared/config/drafts';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

function isOpen({ pendingUserActionRequests }: SessionInstance, draftId: string): boolean {
  return pendingUserActionRequests
    .filter(isAskUserQuestionUserActionRequest)
    .some(({ request }) =>
      request.questions.some((question) => answerDraftId(request, question) === draftId),
    );
}

/**
 * An agent's question ends with its turn, and with the application. What the user has typed into it is then part of the
 * chat's draft. Without an id, that of every chat.
 */
export function returnAnswers({ sessions, events }: SessionContext, sessionId?: string): void {
  for (const [draftId, answer] of getAllSessionDrafts()) {
    const session = sessions.get(chatOfDraft(draftId));
    if (!session || session.id === draftId || isOpen(session, draftId)) continue;
    if (sessionId !== undefined && session.id !== sessionId) continue;
    const text = [getSessionDraft(session.id), answer].filter(Boolean).join('\n\n');
    setSessionDraft(session.id, text);
    setSessionDraft(draftId, '');
    events.sendUpdate(session, { kind: 'draft', text });
  }
}
