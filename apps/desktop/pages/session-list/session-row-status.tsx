import { useNeedsUser } from '../action-cards/use-needs-user';
import { useHasOpenCard } from '../action-cards/use-session-action-cards';
import { isWaitingForUser, type SessionListMeta } from '../stores/session/session-list-meta';
import { Spinner } from '../ui/spinner';
import { StatusDot, WaitingDot } from '../ui/status-dot';

function marksOf(session: SessionListMeta, needsUser: boolean) {
  // An agent that waits stands still.
  const isRunning = session.sessionState !== 'idle' && !isWaitingForUser(session);
  return {
    needsUser,
    isRunning,
    isUnread: !isRunning && !needsUser && session.hasUnread === true,
    hasPlan: session.lastMessageRole === 'plan',
  };
}

function StatusMarks({ needsUser, isRunning, isUnread, hasPlan }: ReturnType<typeof marksOf>) {
  return (
    <>
      {needsUser && <WaitingDot />}
      {isRunning && <Spinner className="shrink-0 text-muted-foreground text-xs" />}
      {isUnread && <StatusDot label="Unread" className="bg-accent" />}
      {hasPlan && <StatusDot label="A plan is waiting" className="bg-success" />}
    </>
  );
}

export function SessionRowStatus({ session }: { session: SessionListMeta }) {
  return <StatusMarks {...marksOf(session, useNeedsUser(session))} />;
}

/** Stands where rows are folded away, and shows the marks that they would. */
export function FoldedRowsStatus({ sessions }: { sessions: readonly SessionListMeta[] }) {
  const hasOpenCard = useHasOpenCard();
  const marks = sessions.map((session) =>
    marksOf(session, isWaitingForUser(session) || hasOpenCard(session)),
  );
  return (
    <StatusMarks
      needsUser={marks.some(({ needsUser }) => needsUser)}
      isRunning={marks.some(({ isRunning }) => isRunning)}
      isUnread={marks.some(({ isUnread }) => isUnread)}
      hasPlan={marks.some(({ hasPlan }) => hasPlan)}
    />
  );
}
