import { isWaitingForUser } from '@ostral/core/sessions/waiting-for-user';
import { findLastAnswer } from '@ostral/core/transcript/turns';
import type { ClientSession } from './reducer/client-session';

/** What a list needs of a session: all but its transcript, so that streaming leaves the list alone. */
export interface SessionListMeta
  extends Omit<ClientSession, 'entries' | 'newestEntries' | 'runtime' | 'pendingUserActionRequests'> {
  sessionState: string;
  messageCount: number;
  /** Beside its turns, such as a command that the user has moved there. */
  hasBackgroundWork: boolean;
  /** Its agent goes on only once the user has answered, allowed or signed in. */
  isWaitingForUser: boolean;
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
    hasBackgroundWork: runtime.backgroundTasks.length > 0,
    lastFinalMessageId: fields.lastFinalMessageId ?? findLastAnswer(entries)?.uuid,
    messageCount: fields.messageCount ?? entries.length,
    isWaitingForUser: isWaitingForUser(requests, runtime.pendingAuthRequests),
  };
}
