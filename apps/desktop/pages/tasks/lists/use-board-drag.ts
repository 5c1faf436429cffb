/*
 * Turns dnd-kit drag events into a placement, the task ids of each section, which overrides the
 * stored one during a drag and until a project change is answered. Passing over another section
 * moves the dragged id into that section's list; the order within one section is settled on the
 * drop. The drop writes the order first, then asks for the project change, and undoes the order
 * when that is refused.
 */
import type { DragEndEvent, DragOverEvent, DragStartEvent } from '@dnd-kit/core';
import { arrayMove } from '@dnd-kit/sortable';
import { useMemo, useState } from 'react';
import { taskActions } from '../actions/task-actions';
import type { TaskSection } from '../model/project-sections';
import { type TaskOrders, useTaskOrder } from '../model/task-order';

/** `id` names a section or a task. */
function sectionHolding(placement: TaskOrders, id: string): string | undefined {
  return id in placement ? id : Object.keys(placement).find((section) => placement[section]?.includes(id));
}

/** Before or after the row or section under the dragged row, by the half of it that the row is over. */
function dropInsertIndex({ active, over }: DragOverEvent, taskIds: readonly string[]): number {
  // With the row under it at top 100 and height 40, a dragged top of 125 is past the middle at
  // 120, so the task goes in after that row.
  const top = active.rect.current.translated?.top ?? 0;
  const isInLowerHalf = over !== null && top > over.rect.top + over.rect.height / 2;
  const index = taskIds.indexOf(String(over?.id));
  // The id is not among the tasks when the section itself is under the dragged row: the task then
  // goes to its start or its end.
  if (index < 0) return isInLowerHalf ? taskIds.length : 0;
  return isInLowerHalf ? index + 1 : index;
}

/** The placement with the dragged task in the section that it is over, and that section. */
function placeOver(placement: TaskOrders, event: DragOverEvent) {
  const taskId = String(event.active.id);
  const from = sectionHolding(placement, taskId);
  const to = event.over && sectionHolding(placement, String(event.over.id));
  if (!from || !to) return undefined;
  // Hands back the very same placement object, by which onDragEnd tells that the task changed no
  // section in this event.
  if (from === to) return { to, placement };
  const [source = [], destination = []] = [placement[from], placement[to]];
  return {
    to,
    placement: {
      ...placement,
      [from]: source.filter((id) => id !== taskId),
      [to]: destination.toSpliced(dropInsertIndex(event, destination), 0, taskId),
    },
  };
}

/** Dragging tasks within and between sections. A move shows at once, and goes back when it is refused. */
export function useBoardDrag(sections: readonly TaskSection[]) {
  const { setOrders } = useTaskOrder();
  const [drag, setDrag] = useState<{ taskId: string; origin?: string }>();
  const [optimistic, setOptimistic] = useState<TaskOrders>();
  const stored: TaskOrders = useMemo(
    () => Object.fromEntries(sections.map(({ id, items }) => [id, items.map((task) => task.id)])),
    [sections],
  );
  const placement = optimistic ?? stored;

  function onDragStart({ active }: DragStartEvent): void {
    const taskId = String(active.id);
    setDrag({ taskId, origin: sectionHolding(placement, taskId) });
    // From here on the lists are frozen: a change of `sections` during the drag does not move
    // rows.
    setOptimistic({ ...placement });
  }

  function onDragOver(event: DragOverEvent): void {
    const placed = placeOver(placement, event);
    if (placed) setOptimistic(placed.placement);
  }

  function onDragCancel(): void {
    setDrag(undefined);
    setOptimistic(undefined);
  }

  async function onDragEnd(event: DragEndEvent): Promise<void> {
    const placed = placeOver(placement, event);
    // Clears the state only for the next render; `drag` and `placement` in this closure keep their
    // values for the lines below.
    onDragCancel();
    if (!placed || !drag) return;
    const { taskId, origin = placed.to } = drag;
    const ids = placed.placement[placed.to] ?? [];
    // Only a drop within the section still needs a reorder. After a change of section placeOver
    // has already inserted the task, and -1 keeps that order.
    const target = placed.placement === placement ? ids.indexOf(String(event.over?.id)) : -1;
    // When both keys are the same section, the second entry wins, so the reordered list is the one
    // written.
    const orders = {
      [origin]: placed.placement[origin] ?? [],
      [placed.to]: target < 0 ? ids : arrayMove([...ids], ids.indexOf(taskId), target),
    };
    const undo = setOrders(orders);
    if (origin === placed.to) return;

    const pending = { ...placed.placement, ...orders };
    setOptimistic(pending);
    const projectId = sections.find(({ id }) => id === placed.to)?.project?.id ?? null;
    if (!(await taskActions.setProject(taskId, projectId))) undo();
    // Compared by identity, so a drag that began during the wait keeps its own placement.
    setOptimistic((current) => (current === pending ? undefined : current));
  }

  return {
    placement,
    draggedId: drag?.taskId,
    handlers: { onDragStart, onDragOver, onDragEnd, onDragCancel },
  };
}
