import { isWaitingForUser } from '@ostral/core/sessions/waiting-for-user';
import { isSessionActive } from '../../sessions/session-activity';
import type { SessionContext } from '../../sessions/session-context';

/** Each has an engine and the user's MCP servers, and after a weekend or weeks away dozens of chats have something due. */
const MAX_AT_WORK = 3;

/** The sessions whose agents one kind of delivery has set to work. */
export class AgentsAtWork {
  private sessionIds = new Set<string>();

  constructor(private readonly context: Pick<SessionContext, 'sessions'>) {}

  add(sessionId: string): void {
    this.sessionIds.add(sessionId);
  }

  hasRoomFor(sessionId: string | null): boolean {
    this.sessionIds = new Set([...this.sessionIds].filter((id) => this.isAtWork(id)));
    return this.sessionIds.size < MAX_AT_WORK || this.sessionIds.has(sessionId ?? '');
  }

  /** One that waits for an answer must not hold up the others until the user is back. */
  private isAtWork(sessionId: string): boolean {
    const session = this.context.sessions.resolve(sessionId);
    return (
      session !== null && isSessionActive(session) && !isWaitingForUser(session.pendingUserActionRequests)
    );
  }
}
