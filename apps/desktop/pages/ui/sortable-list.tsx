import { closestCenter, DndContext, type DragEndEvent, DragOverlay, MeasuringStrategy } from '@dnd-kit/core';
import { arrayMove, SortableContext, useSortable, verticalListSortingStrategy } from '@dnd-kit/sortable';
import { CSS } from '@dnd-kit/utilities';
import { type ReactNode, useState } from 'react';
import { createPortal } from 'react-dom';
import { cn } from './cn';
import { useDragSensors } from './drag-sensors';

interface SortableListProps<Item> {
  items: readonly Item[];
  /** Receives the whole list in its new order. */
  onReorder: (items: Item[]) => void;
  renderItem: (item: Item, isDragging: boolean) => ReactNode;
  /** The copy that follows the pointer; by default the item itself. */
  renderOverlay?: (item: Item, isDragging: boolean) => ReactNode;
  className?: string;
  /** How the place of the dragged item looks. */
  draggedClassName?: string;
}

const MEASURING = { droppable: { strategy: MeasuringStrategy.Always } };

function SortableItem({ id, className, children }: { id: string; className?: string; children: ReactNode }) {
  const { attributes, listeners, setNodeRef, setActivatorNodeRef, transform, transition } = useSortable({
    id,
  });
  return (
    <li
      ref={(element) => {
        setNodeRef(element);
        // Only keys pressed on the item itself pick it up: its buttons keep Enter and Space.
        setActivatorNodeRef(element);
      }}
      tabIndex={attributes.tabIndex}
      aria-describedby={attributes['aria-describedby']}
      className={cn('focus-ring rounded-md ring-inset', className)}
      style={{ transform: CSS.Translate.toString(transform), transition }}
      {...listeners}
    >
      {children}
    </li>
  );
}

/** A vertical list that the user reorders by dragging, or with Space and the arrow keys. It stores nothing. */
export function SortableList<Item extends { id: string }>({
  items,
  onReorder,
  renderItem,
  renderOverlay = renderItem,
  className,
  draggedClassName = 'opacity-0',
}: SortableListProps<Item>) {
  const sensors = useDragSensors();
  const [draggedId, setDraggedId] = useState<string | null>(null);
  const dragged = items.find(({ id }) => id === draggedId);

  function drop({ active, over }: DragEndEvent): void {
    setDraggedId(null);
    const from = items.findIndex(({ id }) => id === active.id);
    const to = items.findIndex(({ id }) => id === over?.id);
    if (from >= 0 && to >= 0 && from !== to) onReorder(arrayMove([...items], from, to));
  }

  return (
    <DndContext
      sensors={sensors}
      measuring={MEASURING}
      collisionDetection={closestCenter}
      onDragStart={({ active }) => setDraggedId(String(active.id))}
      onDragEnd={drop}
      onDragCancel={() => setDraggedId(null)}
    >
      <SortableContext items={[...items]} strategy={verticalListSortingStrategy}>
        <ul className={className}>
          {items.map((item) => (
            <SortableItem key={item.id} id={item.id} className={cn(item === dragged && draggedClassName)}>
              {/* The copy in the overlay is the item now; this only marks its place. */}
              <div inert={item === dragged}>{renderItem(item, item === dragged)}</div>
            </SortableItem>
          ))}
        </ul>
      </SortableContext>
      {createPortal(
        <DragOverlay>
          {dragged && (
            <div className="rounded-md bg-popover-solid shadow-floating">{renderOverlay(dragged, false)}</div>
          )}
        </DragOverlay>,
        document.body,
      )}
    </DndContext>
  );
}
