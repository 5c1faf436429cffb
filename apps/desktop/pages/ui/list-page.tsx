import { type ReactNode, useContext } from 'react';
import { cn } from './cn';
import { PageColumn } from './page-column';
import { StoplightContext } from './page-header';

interface ListPageProps {
  list: ReactNode;
  /** Creates an item. */
  create?: ReactNode;
  /** The chosen item, or else a `PageHeader` and what there is to choose. */
  children: ReactNode;
}

/** A searchable list, and beside it the item that is chosen there. */
export function ListPage({ list, create, children }: ListPageProps) {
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

/** Above the list: the search box, and what else narrows the list down or leads away from it. */
export function ListPageHead({ children }: { children: ReactNode }) {
  return <div className="flex flex-col gap-2 p-2.5">{children}</div>;
}
