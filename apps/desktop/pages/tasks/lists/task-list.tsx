import type { TodoTask } from '@ostral/core/tasks/task';
import { AnimatePresence, motion, useReducedMotion, type Variants } from 'motion/react';
import { type ComponentType, memo } from 'react';
import { shallow } from 'zustand/shallow';
import { useSoughtText } from '../../stores/app/sought-text-store';
import { useDataStore } from '../../stores/data/data-state';
import { isPlaceholder, stableKeyOf } from '../../stores/data/task-cache';
import { useTodoExpansionStore } from '../../stores/session/todo-expansion-store';
import { TaskRow } from '../row/task-row';
import { WindowedItem } from './windowed-item';

/** In a workspace with more tasks than this, rows do not animate and only those near the view are drawn. */
const MAX_TASKS_DRAWN_AT_ONCE = 150;

interface RowProps {
  task: TodoTask;
  showProjectMenu?: boolean;
}

interface TaskListProps {
  tasks: readonly TodoTask[];
  showProjectMenu?: boolean;
  Row?: ComponentType<RowProps>;
  /** The task that is being dragged, in this list or another. */
  draggedId?: string;
}

const CLIPPED = 'inset(0 -1rem)';
const timing = (isInstant: boolean) => ({ duration: isInstant ? 0 : 0.18, ease: 'easeOut' }) as const;
const ROW_MOTION: Variants = {
  gone: (isInstant: boolean) => ({
    height: 0,
    opacity: 0,
    clipPath: [CLIPPED, CLIPPED],
    transition: timing(isInstant),
  }),
  shown: (isInstant: boolean) => ({
    height: 'auto',
    opacity: 1,
    transition: timing(isInstant),
    transitionEnd: { clipPath: 'none' },
  }),
};

const WindowedRow = memo(function WindowedRow({
  Row,
  isPinned,
  ...row
}: RowProps & { Row: ComponentType<RowProps>; isPinned: boolean }) {
  return (
    <WindowedItem isPinned={isPinned}>
      <Row {...row} />
    </WindowedItem>
  );
});

function TaskRows({ tasks, showProjectMenu, Row = TaskRow, draggedId }: TaskListProps) {
  const isWindowed = useDataStore((state) => state.tasks.length > MAX_TASKS_DRAWN_AT_ONCE);
  const expandedId = useTodoExpansionStore((state) => (isWindowed ? state.expandedTodoId : null));
  const sought = useSoughtText(({ pattern }) => (isWindowed ? pattern : null));
  const isInstant = Boolean(useReducedMotion() || draggedId);
  return (
    <ul className="-mr-1 -ml-9">
      {isWindowed ? (
        tasks.map((task) => (
          <WindowedRow
            key={stableKeyOf(task)}
            Row={Row}
            task={task}
            showProjectMenu={showProjectMenu}
            isPinned={
              task.id === expandedId ||
              task.id === draggedId ||
              isPlaceholder(task) ||
              Boolean(sought?.test(task.title))
            }
          />
        ))
      ) : (
        <AnimatePresence initial={false} custom={isInstant}>
          {tasks.map((task) => (
            <motion.li
              key={stableKeyOf(task)}
              custom={isInstant}
              variants={ROW_MOTION}
              initial={isInstant ? false : 'gone'}
              animate="shown"
              exit="gone"
            >
              <Row task={task} showProjectMenu={showProjectMenu} />
            </motion.li>
          ))}
        </AnimatePresence>
      )}
    </ul>
  );
}

/**
 * Task rows whose indicators hang in the margin, under the icon of the section above them. Its tasks are compared one
 * by one: a change to one task rebuilds every list of a screen, but should redraw only the one that holds it.
 */
export const TaskList = memo(
  TaskRows,
  ({ tasks, ...props }, { tasks: nextTasks, ...nextProps }) =>
    shallow(props, nextProps) &&
    tasks.length === nextTasks.length &&
    tasks.every((task, index) => task === nextTasks[index]),
);
