import type { SessionListMeta } from '../stores/session/session-list-meta';
import { cn } from '../ui/cn';
import { Spinner } from '../ui/spinner';

function Dot({ label, className }: { label: string; className: string }) {
  return <span role="img" aria-label={label} className={cn('size-1.5 shrink-0 rounded-full', className)} />;
}

export function SessionRowStatus({ session }: { session: SessionListMeta }) {
  const isRunning = session.sessionState !== 'idle';
  return (
    <>
      {isRunning && <Spinner className="shrink-0 text-muted-foreground text-xs" />}
      {!isRunning && session.hasUnread && <Dot label="Unread" className="bg-accent" />}
      {session.lastMessageRole === 'plan' && <Dot label="A plan is waiting" className="bg-success" />}
    </>
  );
}
