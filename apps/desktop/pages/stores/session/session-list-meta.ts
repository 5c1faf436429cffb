import { isOpenSignIn } from '@ostral/core/sessions/waiting-for-user';
import { findLastAnswer } from '@ostral/core/transcript/turns';
import type { ClientSession } from './reducer/client-session';

/** What a list needs of a session: all but its transcript, so that streaming leaves the list alone. */
export interface SessionListMeta
  extends Omit<ClientSession, 'entries' | 'newestEntries' | 'runtime' | 'pendingUserActionRequests'> {
  sessionState: string;
  messageCount: number;
  hasPendingUserActionRequest: boolean;
  hasReviewableAuthRequest: boolean;
}

/** Whether its agent goes on only once the user has answered, allowed or signed in. */
export function isWaitingForUser({
  hasPendingUserActionRequest,
  hasReviewableAuthRequest,
}: Pick<SessionListMeta, 'hasPendingUserActionRequest' | 'hasReviewableAuthRequest'>): boolean {
  return hasPendingUserActionRequest || hasReviewableAuthRequest;
}

export function toSessionListMeta(session: ClientSession): SessionListMeta {
  const {
    entries,
    newestEntries: _newest,
    runtime,
    pendingUserActionRequests: requests,
    ...fields
  } = session;
  return {
    ...fields,
    sessionState: runtime.sessionState,
    lastFinalMessageId: fields.lastFinalMessageId ?? findLastAnswer(entries)?.uuid,
    messageCount: fields.messageCount ?? entries.length,
    hasPendingUserActionRequest: requests.length > 0,
    hasReviewableAuthRequest: (runtime.pendingAuthRequests ?? []).some(isOpenSignIn),
  };
}
