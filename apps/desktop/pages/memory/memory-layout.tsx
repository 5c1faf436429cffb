/*
 * Lays a memory screen out as two columns, a list with an optional create area below it and the
 * detail beside it, and draws the header bar above a detail.
 */
import { type ReactNode, useContext } from 'react';
import { cn } from '../ui/cn';
import { PageColumn } from '../ui/page-column';
import { StoplightContext } from '../ui/page-header';

export function MemoryLayout({
  list,
  create,
  children,
}: {
  list: ReactNode;
  create: ReactNode;
  children: ReactNode;
}) {
  // Read outside the provider below, so the list column alone gets the extra top padding. The
  // detail column is told false, whatever the value was out here.
  const isUnderWindowButtons = useContext(StoplightContext);
  return (
    <div className="flex min-h-0 flex-1">
      <PageColumn
        variant="shrink"
        width={320}
        className={cn('titlebar-no-drag @container max-w-[40%] border-r', isUnderWindowButtons && 'pt-9')}
      >
        {list}
        {create && <div className="border-t p-2.5">{create}</div>}
      </PageColumn>
      <StoplightContext value={false}>
        <PageColumn>{children}</PageColumn>
      </StoplightContext>
    </div>
  );
}

export function MemoryDetailHeader({ actions, children }: { actions: ReactNode; children: ReactNode }) {
  return (
    <header className="titlebar-no-drag flex h-16 shrink-0 items-center gap-3 border-b pr-3 pl-6">
      <div className="flex min-w-0 flex-1 flex-col items-start gap-0.5 *:max-w-full">{children}</div>
      {actions}
    </header>
  );
}
