/*
 * Lays out viewer content as a centred card with a one-line, truncated title above the children.
 * By default the card fills the width up to 850px; with `fitContent` it starts at that width, or
 * the window's if smaller, and grows with its content.
 */
import type { ReactNode } from 'react';
import { cn } from '../ui/cn';

interface ViewerContentFrameProps {
  title: string;
  /** Grows with long lines, up to the window's width. */
  fitContent?: boolean;
  children: ReactNode;
}

export function ViewerContentFrame({ title, fitContent, children }: ViewerContentFrameProps) {
  return (
    <div className="flex justify-center px-6 py-2">
      <section
        className={cn(
          'flex min-h-80 flex-col overflow-hidden rounded-2xl bg-card shadow-floating',
          fitContent ? 'w-fit min-w-[min(850px,100%)] max-w-full' : 'w-full max-w-[850px]',
        )}
      >
        <h2 className="select-none truncate border-b px-4 py-2.5 text-center font-medium text-muted-foreground text-xs tracking-wider">
          {title}
        </h2>
        {children}
      </section>
    </div>
  );
}
