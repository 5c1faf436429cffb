import { Maximize2 } from 'lucide-react';
import type { ComponentProps, ComponentType, ReactNode } from 'react';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';

/** For a control that stays out of sight until its block is pointed at or the control is in use. */
export const REVEAL_ON_HOVER =
  'opacity-0 transition-opacity focus-visible:opacity-100 group-hover/block:opacity-100 aria-expanded:opacity-100';

interface BlockFrameProps extends Omit<ComponentProps<'div'>, 'title'> {
  icon?: ComponentType<{ className?: string }>;
  title: ReactNode;
  actions?: ReactNode;
}

/** The card in which a rich block stands in a message. */
export function BlockFrame({ icon: Icon, title, actions, className, children, ...props }: BlockFrameProps) {
  return (
    <div
      className={cn('group/block overflow-hidden rounded-lg border bg-foreground/2 font-sans', className)}
      {...props}
    >
      <div className="flex h-8 select-none items-center gap-1.5 border-b pr-1 pl-3 text-muted-foreground">
        {Icon && <Icon className="size-3.5 shrink-0" />}
        <span className="min-w-0 flex-1 truncate font-medium text-xs">{title}</span>
        {actions}
      </div>
      {children}
    </div>
  );
}

/** A title that names a format, in the manner of a code block's. */
export function FormatLabel({ children }: { children: string }) {
  return <span className="text-2xs uppercase tracking-wider">{children}</span>;
}

/** Stands in for content that is on its way or could not be had. */
export function BlockStatus({ failed, children }: { failed?: boolean; children: string }) {
  return (
    <div
      role={failed ? 'alert' : 'status'}
      className={cn(
        'wrap-anywhere flex h-full items-center justify-center px-6 py-8 text-center text-sm',
        failed ? 'text-destructive-text' : 'text-muted-foreground',
      )}
    >
      {children}
    </div>
  );
}

/** Shows that content goes on below the edge at which it is cut. */
export function BottomFade() {
  return (
    <div className="pointer-events-none absolute inset-x-0 bottom-0 h-8 bg-linear-to-b from-transparent to-muted" />
  );
}

interface FullscreenButtonProps {
  onClick: () => void;
  alwaysVisible?: boolean;
  className?: string;
}

export function FullscreenButton({ onClick, alwaysVisible, className }: FullscreenButtonProps) {
  return (
    <IconButton
      label="View Fullscreen"
      size="sm"
      className={cn(!alwaysVisible && REVEAL_ON_HOVER, className)}
      onClick={onClick}
    >
      <Maximize2 />
    </IconButton>
  );
}
