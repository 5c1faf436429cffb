import { X } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { cn } from '../../ui/cn';
import { isDoublePress } from '../../ui/double-press';
import { IconButton } from '../../ui/icon-button';
import { useNow } from '../../ui/use-now';
import type { ActionCardRenderProps } from '../render-props';
import { cardMoves, useCardMoves } from './card-moves';
import type { CardSendState } from './card-send-state';

interface CardTitleRowProps {
  host: ActionCardRenderProps;
  state: CardSendState;
  icon: ReactNode;
  title: string;
  status?: ReactNode;
  className?: string;
}

/**
 * Says from when the text of a draft is that has waited overnight. The next run of an automation may have drafted the same
 * anew, or revised this one and not the others.
 */
function DraftedOn({ time }: { time: Date }) {
  const now = new Date(useNow());
  if (time.toDateString() === now.toDateString()) return null;
  const isOfThisYear = time.getFullYear() === now.getFullYear();
  return (
    <time
      dateTime={time.toISOString()}
      title={`Last changed on ${time.toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })}`}
      className="shrink-0 font-normal text-muted-foreground text-xs"
    >
      {time.toLocaleDateString(undefined, {
        month: 'short',
        day: 'numeric',
        ...(!isOfThisYear && { year: 'numeric' }),
      })}
    </time>
  );
}

/** A pill and its open card are different elements, so a toggle hands the focus from the one to the other. */
let toggledCardId: string | undefined;

/** The whole of a pill, and the top of an open card. All of it but the dismiss button toggles the card. */
export function CardTitleRow({ host, state, icon, title, status, className }: CardTitleRowProps) {
  const { id, createdAt, changedAt = createdAt } = host.card;
  const toggle = useRef<HTMLButtonElement>(null);
  useCardMoves();
  useLayoutEffect(() => {
    if (toggledCardId !== id) return;
    toggledCardId = undefined;
    toggle.current?.focus();
  }, [id]);

  return (
    <div className={cn('relative flex shrink-0', className)}>
      <button
        ref={toggle}
        type="button"
        aria-expanded={!host.minimized}
        className="focus-ring flex min-w-0 flex-1 items-center gap-2 rounded-xl pr-9 pl-3 text-left font-medium"
        onClick={() => {
          toggledCardId = id;
          host.onToggleMinimize();
        }}
      >
        {icon}
        <span dir="auto" title={title} className="min-w-0 flex-1 truncate">
          {title}
        </span>
        <DraftedOn time={changedAt} />
        {status}
      </button>
      <IconButton
        label="Dismiss action"
        size="sm"
        disabled={state.inFlight || state.done}
        className="absolute top-1/2 right-2 -translate-y-1/2"
        // Any sooner, the press was meant for the card that stood there.
        onClick={({ timeStamp }) => isDoublePress(cardMoves.latestAt, timeStamp) || host.onDismiss()}
      >
        <X />
      </IconButton>
    </div>
  );
}
