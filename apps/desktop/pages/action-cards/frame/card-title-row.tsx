import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import type { ActionCardRenderProps } from '../render-props';
import type { CardSendState } from './card-send-state';

interface CardTitleRowProps {
  host: ActionCardRenderProps;
  state: CardSendState;
  icon: ReactNode;
  title: string;
  status?: ReactNode;
  className?: string;
}

/** The whole of a pill, and the top of an open card. All of it but the dismiss button toggles the card. */
export function CardTitleRow({ host, state, icon, title, status, className }: CardTitleRowProps) {
  return (
    <div className={cn('relative flex shrink-0', className)}>
      <button
        type="button"
        aria-expanded={!host.minimized}
        className="focus-ring flex min-w-0 flex-1 items-center gap-2 rounded-xl pr-9 pl-3 text-left font-medium"
        onClick={host.onToggleMinimize}
      >
        {icon}
        <span title={title} className="min-w-0 flex-1 truncate">
          {title}
        </span>
        {status}
      </button>
      <IconButton
        label="Dismiss action"
        size="sm"
        disabled={state.inFlight || state.done}
        className="absolute top-1/2 right-2 -translate-y-1/2"
        onClick={host.onDismiss}
      >
        <X />
      </IconButton>
    </div>
  );
}
