/*
 * Lays out a fixed-height bar in which the children shrink and fill the left side, while the
 * actions keep the right.
 */
import type { ReactNode } from 'react';

export function MemoryDetailHeader({ actions, children }: { actions: ReactNode; children: ReactNode }) {
  return (
    <header className="titlebar-no-drag flex h-16 shrink-0 items-center gap-3 border-b pr-3 pl-6">
      <div className="flex min-w-0 flex-1 flex-col items-start gap-0.5 *:max-w-full">{children}</div>
      {actions}
    </header>
  );
}
