/*
 * Wraps the session list so that its rows can be dragged onto groups to change their label. The
 * dragged session is kept in state from start to drop or cancel; it feeds the floating title and
 * tells the drop whose label to set.
 */
import {
  type CollisionDetection,
  DndContext,
  type DragEndEvent,
  DragOverlay,
  pointerWithin,
  rectIntersection,
} from '@dnd-kit/core';
import { type ReactNode, useState } from 'react';
import { createPortal } from 'react-dom';
import { getSessionDisplayTitle } from '../stores/session/session-display-title';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { sessionStore } from '../stores/session/session-store';
import { useDragSensors } from '../ui/drag-sensors';
import { UNLABELED_GROUP } from './session-group';

/**
 * Kept outside the component so that the hook is given the same object on each render.
 */
const DEFAULT_KEYS = {};

/** A keyboard drag has no pointer. */
const groupUnderDrag: CollisionDetection = (drag) =>
  drag.pointerCoordinates ? pointerWithin(drag) : rectIntersection(drag);

/** Dropping a row on a group gives the session that group's label; "Your sessions" takes its label away. */
export function DragToLabel({ items, children }: { items: readonly SessionListMeta[]; children: ReactNode }) {
  const sensors = useDragSensors(DEFAULT_KEYS);
  const [dragged, setDragged] = useState<SessionListMeta>();

  function drop({ over }: DragEndEvent): void {
    // Takes the floating title away whatever the drop leads to. `dragged` still holds the session
    // below, as the new state shows only in the next render.
    setDragged(undefined);
    if (!dragged || !over) return;
    const label = over.id === UNLABELED_GROUP ? null : String(over.id);
    // A session without a label may have null or undefined there, and both count as null. Dropping
    // a row on the group it came from therefore updates nothing.
    if (label !== (dragged.label ?? null)) sessionStore.updateLabel(dragged.id, label);
  }

  // The overlay is drawn in the body, where no scrolling ancestor can clip it.
  return (
    <DndContext
      sensors={sensors}
      collisionDetection={groupUnderDrag}
      onDragStart={({ active }) => setDragged(items.find(({ id }) => id === active.id))}
      onDragEnd={drop}
      onDragCancel={() => setDragged(undefined)}
    >
      {children}
      {createPortal(
        <DragOverlay dropAnimation={null}>
          {dragged && (
            <div className="w-fit max-w-60 truncate rounded-md bg-popover-solid px-2.5 py-2 text-sm shadow-floating">
              {getSessionDisplayTitle(dragged)}
            </div>
          )}
        </DragOverlay>,
        document.body,
      )}
    </DndContext>
  );
}
