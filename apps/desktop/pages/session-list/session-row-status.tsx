import { useNeedsUser } from '../action-cards/use-needs-user';
import { isWaitingForUser, type SessionListMeta } from '../stores/session/session-list-meta';
import { Spinner } from '../ui/spinner';
import { StatusDot, WaitingDot } from '../ui/status-dot';

export function SessionRowStatus({ session }: { session: SessionListMeta }) {
  const needsUser = useNeedsUser(session);
  // An agent that waits stands still.
  const isRunning = session.sessionState !== 'idle' && !isWaitingForUser(session);
  return (
    <>
      {needsUser && <WaitingDot />}
      {isRunning && <Spinner className="shrink-0 text-muted-foreground text-xs" />}
      {!isRunning && !needsUser && session.hasUnread && <StatusDot label="Unread" className="bg-accent" />}
      {session.lastMessageRole === 'plan' && <StatusDot label="A plan is waiting" className="bg-success" />}
    </>
  );
}
