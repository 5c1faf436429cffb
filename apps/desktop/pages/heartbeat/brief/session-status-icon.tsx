/*
 * Reduces a session's flags to one of five kinds and draws the matching icon, either as a plain
 * image or as a button. `sessionStatusKind` yields the kind that `SessionStatusIcon` takes, and
 * `STATUSES` ties each kind to its icon, label and colour.
 */
import { Circle, CircleAlert, CircleCheck, CircleDot, LoaderCircle } from 'lucide-react';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { cn } from '../../ui/cn';

/**
 * `hover:enabled:` matches only controls that can be enabled, so the hover colour shows on the
 * button form and not on the span. Running and blocked have no hover colour in either form.
 */
const STATUSES = {
  idle: { Icon: Circle, label: 'Idle', colour: 'text-muted-foreground hover:enabled:text-foreground' },
  archived: { Icon: CircleCheck, label: 'Done', colour: 'text-success hover:enabled:text-foreground' },
  attention: { Icon: CircleDot, label: 'Needs review', colour: 'text-accent hover:enabled:text-foreground' },
  running: { Icon: LoaderCircle, label: 'Running', colour: 'text-muted-foreground' },
  blocked: { Icon: CircleAlert, label: 'Waiting for you', colour: 'text-info' },
};

type SessionStatusKind = keyof typeof STATUSES;

export function sessionStatusKind(
  session: Pick<SessionListMeta, 'sessionState' | 'hasUnread' | 'isWaitingForUser'>,
  { isArchived, hasCardToReview }: { isArchived: boolean; hasCardToReview: boolean },
): SessionStatusKind {
  // The order of these checks is the precedence. A session that waits for the user is blocked even
  // if it is also running or archived, and an archived, idle session with unread content is still
  // "archived", not "attention".
  if (session.isWaitingForUser) return 'blocked';
  if (session.sessionState !== 'idle') return 'running';
  if (isArchived) return 'archived';
  return hasCardToReview || session.hasUnread ? 'attention' : 'idle';
}

interface SessionStatusIconProps {
  kind: SessionStatusKind;
  size?: number;
  /** Makes the icon a button. */
  onClick?: () => void;
  /**
   * Replaces the status label as the accessible name, so a button can say what it does instead of
   * what state it shows.
   */
  actionLabel?: string;
}

export function SessionStatusIcon({ kind, size = 16, onClick, actionLabel }: SessionStatusIconProps) {
  const { Icon, label, colour } = STATUSES[kind];
  const box = {
    'aria-label': actionLabel ?? label,
    className: cn(
      'inline-flex size-5.5 shrink-0 items-center justify-center rounded-full',
      colour,
      onClick && 'cursor-pointer',
    ),
  };
  const icon = <Icon size={size} className={cn(kind === 'running' && 'motion-safe:animate-spin')} />;
  return onClick ? (
    <button type="button" data-stop-row-open onClick={onClick} {...box}>
      {icon}
    </button>
  ) : (
    <span role="img" {...box}>
      {icon}
    </span>
  );
}
