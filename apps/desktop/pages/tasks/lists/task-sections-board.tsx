/*
 * A board of task sections between which rows can be dragged. `useBoardDrag` gives back the
 * placement, the id of the dragged task and the handlers for `DndContext`. The placement lists
 * task ids by section, and the board turns them back into tasks, so rows can be drawn elsewhere
 * than the `sections` prop has them. `detectCollisions` finds what the drag is over, `makeRoom`
 * shifts the rows around it, and a copy of the dragged row moves in an overlay while the original
 * is transparent.
 */
import {
  type CollisionDetection,
  closestCenter,
  DndContext,
  DragOverlay,
  MeasuringStrategy,
  pointerWithin,
  useDroppable,
} from '@dnd-kit/core';
import { SortableContext, type SortingStrategy, useSortable } from '@dnd-kit/sortable';
import { CSS } from '@dnd-kit/utilities';
import type { TodoTask } from '@ostral/core/tasks/task';
import { memo, type ReactNode, useMemo } from 'react';
import { createPortal } from 'react-dom';
import { isPlaceholder } from '../../stores/data/task-cache';
import { useTodoExpansionStore } from '../../stores/session/todo-expansion-store';
import { cn } from '../../ui/cn';
import { useDragSensors } from '../../ui/drag-sensors';
import type { TaskSection } from '../model/project-sections';
import { TaskRow } from '../row/task-row';
import { TaskList } from './task-list';
import { useBoardDrag } from './use-board-drag';

/**
 * Drop targets are measured during a drag too and not just at its start, since a row that changes
 * its section alters the layout on the way.
 */
const MEASURING = { droppable: { strategy: MeasuringStrategy.Always } };
const SHIFT_TRANSITION = { duration: 220, easing: 'cubic-bezier(0.2, 0, 0, 1)' };
/**
 * Marks a drop target as a section. Rows lack the mark, which is how `detectCollisions` tells them
 * apart.
 */
const SECTION = { isSection: true };

/** The row under the pointer, or else its section. A drag by keyboard has no pointer. */
const detectCollisions: CollisionDetection = (args) => {
  if (!args.pointerCoordinates) return closestCenter(args);
  // Rows are tried alone first because they lie inside their section: a pointer over a row is
  // within both boxes.
  const rows = args.droppableContainers.filter(({ data }) => !data.current?.isSection);
  const hitRows = pointerWithin({ ...args, droppableContainers: rows });
  return hitRows.length > 0 ? hitRows : pointerWithin(args);
};

/** Makes room for the dragged row. The toolkit's own strategy needs every row's box, and far rows have none. */
const makeRoom: SortingStrategy = ({ activeIndex, overIndex, index, activeNodeRect, rects }) => {
  // Dragged from index 1 to 3, rows 2 and 3 move up by the dragged row's height; from 3 to 1, rows
  // 1 and 2 move down by it. The others stay. If no box is known the height is 0 and nothing
  // shifts.
  const height = (rects[activeIndex] ?? activeNodeRect)?.height ?? 0;
  const shift = (y: number) => ({ x: 0, y, scaleX: 1, scaleY: 1 });
  if (index > activeIndex && index <= overIndex) return shift(-height);
  return shift(index < activeIndex && index >= overIndex ? height : 0);
};

const SortableTaskItem = memo(function SortableTaskItem({ task }: { task: TodoTask }) {
  const isExpanded = useTodoExpansionStore(({ expandedTodoId }) => expandedTodoId === task.id);
  // Neither an open task nor a placeholder can be picked up, but both still take drops, as only
  // `draggable` is turned off.
  const { attributes, listeners, setNodeRef, setActivatorNodeRef, transform, transition, isDragging } =
    useSortable({
      id: task.id,
      disabled: { draggable: isExpanded || isPlaceholder(task) },
      transition: SHIFT_TRANSITION,
    });
  // Kept stable because React detaches and attaches an element again whenever its ref callback is
  // a new function.
  const ref = useMemo(
    () => (element: HTMLElement | null) => {
      setNodeRef(element);
      // Only keys pressed on the item itself pick it up: its buttons keep Enter and Space.
      setActivatorNodeRef(element);
    },
    [setNodeRef, setActivatorNodeRef],
  );
  return (
    <div
      ref={ref}
      tabIndex={isExpanded ? undefined : attributes.tabIndex}
      aria-describedby={attributes['aria-describedby']}
      className={cn('focus-ring rounded-lg ring-inset', isDragging && 'opacity-0')}
      style={{ transform: CSS.Translate.toString(transform), transition }}
      {...listeners}
    >
      <TaskRow task={task} showProjectMenu={false} />
    </div>
  );
});

/** A whole section takes a drop, so that an empty or a collapsed one does too. */
function SectionDropZone({ id, children }: { id: string; children: ReactNode }) {
  const { setNodeRef } = useDroppable({ id, data: SECTION });
  return (
    <div ref={setNodeRef} data-section-id={id} className="-ml-9 pb-5 pl-9">
      {children}
    </div>
  );
}

interface TaskSectionsBoardProps {
  sections: readonly TaskSection[];
  /**
   * The caller decides what surrounds the list; the drop zone goes around whatever it returns.
   */
  renderSection: (section: TaskSection, list: ReactNode) => ReactNode;
}

export function TaskSectionsBoard({ sections, renderSection }: TaskSectionsBoardProps) {
  const sensors = useDragSensors();
  const { placement, draggedId, handlers } = useBoardDrag(sections);
  const tasksById = useMemo(
    () => new Map(sections.flatMap(({ items }) => items).map((task) => [task.id, task])),
    [sections],
  );
  const dragged = tasksById.get(draggedId ?? '');

  return (
    <DndContext sensors={sensors} measuring={MEASURING} collisionDetection={detectCollisions} {...handlers}>
      <div>
        {sections.map((section) => {
          // A section without a placement shows its own items. An id whose task is no longer in
          // `sections` becomes an empty array, which `flatMap` drops, so the list has no holes.
          const tasks = placement[section.id]?.flatMap((id) => tasksById.get(id) ?? []) ?? section.items;
          return (
            <SectionDropZone key={section.id} id={section.id}>
              {renderSection(
                section,
                <SortableContext items={tasks} strategy={makeRoom}>
                  <TaskList tasks={tasks} Row={SortableTaskItem} draggedId={draggedId} />
                </SortableContext>,
              )}
            </SectionDropZone>
          );
        })}
      </div>
      {createPortal(
        <DragOverlay>
          {dragged && (
            <div className="cursor-grabbing rounded-lg bg-popover-solid shadow-floating">
              <div inert>
                <TaskRow task={dragged} showProjectMenu={false} />
              </div>
            </div>
          )}
        </DragOverlay>,
        document.body,
      )}
    </DndContext>
  );
}
