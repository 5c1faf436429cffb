import { useWhichNeedUser } from '../action-cards/use-which-need-user';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { Spinner } from '../ui/spinner';
import { StatusDot, WaitingDot } from '../ui/status-dot';

/** The marks of a row, or of all the rows that are folded away in its place. */
export function SessionRowStatus({ sessions }: { sessions: readonly SessionListMeta[] }) {
  const needUser = useWhichNeedUser(sessions);
  // An agent that waits stands still.
  const isRunning = (session: SessionListMeta) =>
    session.sessionState !== 'idle' && !session.isWaitingForUser;
  const isUnread = sessions.some(
    (session, index) => session.hasUnread && !needUser[index] && !isRunning(session),
  );
  return (
    <>
      {needUser.includes(true) && <WaitingDot />}
      {sessions.some((session) => session.hasBackgroundWork || isRunning(session)) && (
        <Spinner className="shrink-0 text-muted-foreground text-xs" />
      )}
      {isUnread && <StatusDot label="Unread" className="bg-accent" />}
      {sessions.some(({ lastMessageRole }) => lastMessageRole === 'plan') && (
        <StatusDot label="A plan is waiting" className="bg-success" />
      )}
    </>
  );
}
