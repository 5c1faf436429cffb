/*
 * Shows memories in the user's own order, narrowed by a search. The stored order is applied first
 * and the query second; the result is then split into fixed rows and a sortable list, both drawn
 * by `renderRow`. A drop writes the ids of the sortable rows back to storage, from where the next
 * render takes its order.
 */
import { Fragment, type ReactNode, useState } from 'react';
import type { StorageKey } from '../storage/storage-keys';
import { useStoredList } from '../storage/use-stored-list';
import { ClearableSearchInput } from '../ui/clearable-search-input';
import { ListPageHead } from '../ui/list-page';
import { ScrollPane } from '../ui/scroll-pane';
import { SortableList } from '../ui/sortable-list';
import { filterMemoryItems, type MemoryItem, orderMemoryItems } from './memory-items';

interface MemoryFileListProps<Item> {
  /** Undefined until the list has loaded. */
  items: Item[] | undefined;
  /** The item that stands first and cannot be dragged. */
  priorityId: string;
  /** Where the user's order is kept. */
  orderKey: StorageKey;
  orderScope?: string | null;
  searchPlaceholder: string;
  emptyText: string;
  tabs: ReactNode;
  renderRow: (item: Item) => ReactNode;
}

/** The search box, the tab bar and the rows of a list column. */
export function MemoryFileList<Item extends MemoryItem>({
  items,
  priorityId,
  orderKey,
  orderScope,
  searchPlaceholder,
  emptyText,
  tabs,
  renderRow,
}: MemoryFileListProps<Item>) {
  const [query, setQuery] = useState('');
  const [order, updateOrder] = useStoredList(orderKey, orderScope);
  // A list that is still loading counts as empty here; the message below checks `items` itself, so
  // it does not appear too early.
  const shown = filterMemoryItems(orderMemoryItems(items ?? [], order, priorityId), query);
  // A drop stores only the ids in the sortable list. Dragging among search results would lose the
  // places of hidden items: with b, a, c stored and a filtered out, only c, b would remain.
  const isDraggable = ({ id }: Item) => !query && id !== priorityId;

  return (
    <>
      <ListPageHead>
        <ClearableSearchInput placeholder={searchPlaceholder} value={query} onValueChange={setQuery} />
        {tabs}
      </ListPageHead>
      <ScrollPane containedWidth className="flex-1">
        <div className="flex flex-col gap-px px-2.5 pb-2">
          {items && shown.length === 0 && (
            <p className="py-6 text-center text-muted-foreground">
              {items.length > 0 ? 'No results.' : emptyText}
            </p>
          )}
          {shown.map((item) => !isDraggable(item) && <Fragment key={item.id}>{renderRow(item)}</Fragment>)}
          <SortableList
            className="flex flex-col gap-px"
            items={shown.filter(isDraggable)}
            renderItem={renderRow}
            onReorder={(sorted) => updateOrder(() => sorted.map(({ id }) => id))}
          />
        </div>
      </ScrollPane>
    </>
  );
}
