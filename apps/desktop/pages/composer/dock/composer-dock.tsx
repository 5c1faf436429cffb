import type { ReactNode } from 'react';
import { cn } from '../../ui/cn';

interface LayoutProps {
  className?: string;
  children: ReactNode;
}

interface ComposerDockProps extends LayoutProps {
  railSlot?: ReactNode;
  /** Floats above the dock and takes no part in its height. What is to be clicked in it has to ask for the pointer. */
  actionCardSlot?: ReactNode;
  tone?: 'default' | 'proposal';
}

export function ComposerDock({
  railSlot,
  actionCardSlot,
  tone = 'default',
  className,
  children,
}: ComposerDockProps) {
  return (
    <div
      data-composer-dock
      data-composer-dock-tone={tone}
      className={cn(
        // A long text or question would push an open card out of the window, but for its Send.
        'relative has-[section[data-action-card-id]]:[--composer-scroll-room:calc(100vh-30rem)]',
        // The rows above the input and a long text share the window.
        'not-has-[section[data-action-card-id]]:has-[[data-composer-rail-stack]]:[--composer-scroll-room:calc(50vh-7rem)]',
        className,
      )}
    >
      {actionCardSlot && (
        <div className="pointer-events-none absolute inset-x-0 bottom-full z-sticky mb-3">
          {actionCardSlot}
        </div>
      )}
      {railSlot && (
        <div data-composer-rail-layer className="relative z-base mx-5 -mb-px empty:hidden">
          {railSlot}
        </div>
      )}
      <div
        data-composer-surface-layer
        className="relative z-local [--input-container-bg:var(--composer-dock-surface-bg)]"
      >
        {children}
      </div>
    </div>
  );
}

/** With the chrome "composer" the stack sits on the input like a tab. However much it holds, the input stays in the window. */
export function ComposerRailStack({
  chrome = 'surface',
  className,
  children,
}: LayoutProps & { chrome?: 'surface' | 'composer' }) {
  return (
    <div
      data-composer-rail-stack
      data-composer-rail-stack-chrome={chrome}
      className={cn(
        'input-container max-h-(--composer-rails-height) overflow-y-auto [--composer-rails-height:min(40vh,var(--composer-scroll-room,100vh))] [--composer-rail-row-height:2.5rem] [--composer-rail-row-padding-x:1rem] [--input-container-bg:var(--composer-dock-rail-bg)]',
        chrome === 'composer' && 'rounded-b-none',
        className,
      )}
    >
      {children}
    </div>
  );
}

export function ComposerRailRow({ className, children }: LayoutProps) {
  return (
    <div
      data-composer-rail-stack-row
      className={cn(
        'flex min-h-(--composer-rail-row-height) items-center border-foreground/6 border-t px-(--composer-rail-row-padding-x) first:border-t-0',
        className,
      )}
    >
      {children}
    </div>
  );
}
