/*
 * Renders one task as a row, with its state indicator, title, chips, actions menu and a detail
 * part that opens below. The task is joined with its session, project and pending follow-ups from
 * the stores, and from these comes the display state, which decides whether the indicator can be
 * pressed and whether the row may stay open. Which row is open and what is staged live in shared
 * stores, not in the row. While tasks are being selected, a checkbox replaces the indicator, and a
 * press on the title toggles the task's selection instead of opening it.
 */
import { markdownPreview } from '@ostral/core/markdown/markdown-preview';
import { isFinishedTask, type TodoTask } from '@ostral/core/tasks/task';
import { MAX_TASK_TITLE_CHARS } from '@ostral/core/tasks/task-input';
import { lazy, memo, Suspense, useEffect, useRef, useState } from 'react';
import { useShallow } from 'zustand/shallow';
import { useDataStore } from '../../stores/data/data-state';
import { isPlaceholder } from '../../stores/data/task-cache';
import { useSessionMeta } from '../../stores/session/session-hooks';
import { useTodoExpansionStore } from '../../stores/session/todo-expansion-store';
import { Checkbox } from '../../ui/checkbox';
import { cn } from '../../ui/cn';
import { Collapsible } from '../../ui/collapse-transition';
import { useInlineRename } from '../../ui/use-inline-rename';
import { taskActions } from '../actions/task-actions';
import { type TaskDisplayState, taskDisplayState } from '../model/task-display-state';
import { taskDisplayTitle } from '../model/task-text';
import { useWhichTasksWait } from '../model/use-which-tasks-wait';
import { taskStaging, useRowStaging } from '../staging/task-staging-store';
import { rowControl } from './row-control';
import { StagedOpChip } from './staged-op-chip';
import { TaskActionsMenu } from './task-actions-menu';
import { TaskContinuationChip, TaskDueChip, TaskLabelChips, TaskProjectChip } from './task-chips';
import { TaskStateIndicator } from './task-state-indicator';

/**
 * lazy expects a default export, so the named one is wrapped. The module is loaded when TaskDetail
 * is first rendered.
 */
const TaskDetail = lazy(async () => ({ default: (await import('../detail/task-detail')).TaskDetail }));

/** At most one row of a window is open, and never one whose agent is working. */
function useExpansion(taskId: string, state: TaskDisplayState) {
  // Selects a boolean, not the id, so when the open row changes from a to b this subscription
  // re-renders those two and leaves the rest alone.
  const isOpen = useTodoExpansionStore(({ expandedTodoId }) => expandedTodoId === taskId);
  const { setExpandedTodoId, toggleExpandedTodoId } = useTodoExpansionStore.getState();
  // The store must not be written during a render, so the effect clears it afterwards, while the
  // result below counts the row as closed at once. As the id is cleared, the row does not spring
  // open again when the agent stops.
  const mustClose = isOpen && state === 'working';
  useEffect(() => {
    if (mustClose) setExpandedTodoId(null);
  }, [mustClose, setExpandedTodoId]);
  return { isExpanded: isOpen && !mustClose, toggle: () => toggleExpandedTodoId(taskId) };
}

interface TaskRowProps {
  task: TodoTask;
  /** False in a list that is already one project's. */
  showProjectMenu?: boolean;
}

/**
 * memo compares props by identity, so a changed task has to arrive as a new object; one edited in
 * place would not show.
 */
export const TaskRow = memo(function TaskRow({ task, showProjectMenu = true }: TaskRowProps) {
  const { id } = task;
  const title = taskDisplayTitle(task);
  const isFinished = isFinishedTask(task);
  // Read once, on mount, so the class for a new row stays when the real task takes the
  // placeholder's place in a row that remains mounted.
  const [isJustAdded] = useState(() => isPlaceholder(task));
  const titleButton = useRef<HTMLButtonElement>(null);
  const session = useSessionMeta(task.sessionId);
  const listedProject = useDataStore(({ projects }) => projects.find((other) => other.id === task.projectId));
  // The project carried by the task itself goes before the one listed under its `projectId`.
  const project = task.project ?? listedProject;
  // filter returns a new array on each call. useShallow keeps the earlier one while its items are
  // the same; without it the store would seem to change on every read.
  const continuations = useDataStore(
    useShallow(({ scheduledDispatches }) => scheduledDispatches.filter(({ taskId }) => taskId === id)),
  );
  // The hook answers for a list of tasks, and this row asks about itself alone. The default covers
  // a missing answer.
  const [isWaiting = false] = useWhichTasksWait(task.workspaceId, [{ task, chat: session }]);
  const state = taskDisplayState({ task, session, isWaiting, hasContinuation: continuations.length > 0 });
  const { isExpanded, toggle } = useExpansion(id, state);
  const { isSelecting, stagedOp, isInFocusedKind } = useRowStaging(id);
  const rename = useInlineRename({
    value: title,
    // Reduces the answer to whether the rename succeeded, which is what the inline editor is told.
    onCommit: async (name) => Boolean(await taskActions.rename(id, name)),
  });
  // Uses || so that an empty text falls through: a session with an empty description gives way to
  // the task's rationale, and that to its own description. A finished or open row has no second
  // line.
  const secondary =
    isFinished || isExpanded
      ? ''
      : markdownPreview(session?.description || task.rationale || task.description);
  const toggleFinished = () => (isFinished ? taskActions.restore(id) : taskActions.markDone(id));

  // A placeholder's row is inert, so it cannot be pressed or focused until the real task is there.
  // The title button's overlay spans the inner `relative` box, so each other control must be
  // positioned to lie above it; the indicator comes before the button and therefore also needs
  // `z-local`. Suspense wraps just the detail, so the row itself stays visible while that module
  // loads.
  return (
    <div
      data-testid="todo-row"
      data-task-id={id}
      inert={isPlaceholder(task)}
      className={cn(
        'rounded-lg transition-opacity',
        isJustAdded && 'task-just-added',
        isSelecting && !isInFocusedKind && 'full-ink opacity-60',
      )}
    >
      <div className="group/task relative flex items-start gap-2 rounded-lg px-1.5 py-1.5 hover:bg-foreground/4">
        <span
          className="relative z-local flex h-6 w-[22px] shrink-0 items-center justify-center"
          {...rowControl}
        >
          {isSelecting ? (
            <Checkbox
              checked={stagedOp !== undefined}
              aria-label={`${stagedOp ? 'Remove' : 'Add'} ${title}`}
              onCheckedChange={() => taskStaging.toggleTask(id)}
            />
          ) : (
            <TaskStateIndicator
              state={state}
              actionLabel={isFinished ? 'Restore task' : 'Mark done'}
              onClick={state === 'working' || state === 'blocked' ? undefined : toggleFinished}
            />
          )}
        </span>
        <div className="min-w-0 flex-1">
          <div className="flex min-h-6 items-center gap-1.5">
            {rename.editing && !isSelecting ? (
              <input
                dir="auto"
                {...rename.inputProps}
                {...rowControl}
                aria-label="Rename task"
                maxLength={MAX_TASK_TITLE_CHARS}
                className="-mx-1 min-w-0 flex-1 rounded-sm px-1 text-base outline-none ring-1 ring-ring"
              />
            ) : (
              // The button's overlay makes the whole row its target, without nesting the other controls in it.
              <button
                ref={titleButton}
                type="button"
                aria-expanded={isSelecting ? undefined : isExpanded}
                className="min-w-16 text-left text-base outline-none after:absolute after:inset-0 after:rounded-lg after:ring-ring after:ring-inset focus-visible:after:ring-2"
                onClick={isSelecting ? () => taskStaging.toggleTask(id) : toggle}
                onKeyDown={(event) => event.key === 'F2' && !isSelecting && rename.startEdit()}
              >
                <span
                  dir="auto"
                  className={cn(
                    'relative z-local block',
                    isExpanded ? 'wrap-anywhere' : 'truncate',
                    isFinished && 'text-muted-foreground',
                    (stagedOp?.kind === 'archive' || stagedOp?.kind === 'delete') &&
                      'text-muted-foreground line-through',
                  )}
                  {...(!isSelecting && rename.triggerProps)}
                >
                  {title}
                </span>
              </button>
            )}
            <TaskLabelChips labelIds={task.labelIds} />
            {stagedOp && <StagedOpChip taskId={id} op={stagedOp} />}
          </div>
          {secondary && (
            <p dir="auto" className="truncate text-muted-foreground text-xs">
              {secondary}
            </p>
          )}
        </div>
        <div className="relative flex h-6 shrink-0 items-center gap-1" {...rowControl}>
          {showProjectMenu && project && <TaskProjectChip task={task} project={project} />}
          <TaskDueChip task={task} isSuperseded={stagedOp?.kind === 'schedule'} />
          {!isFinished && <TaskContinuationChip continuations={continuations} />}
          <TaskActionsMenu task={task} hasSession={session !== undefined} />
        </div>
      </div>
      <Suspense>
        <Collapsible open={isExpanded} className="pl-9">
          <TaskDetail
            task={task}
            session={session}
            onClose={() => {
              // Called from the open detail, so toggling closes it. Focus then returns to the
              // title, since it would otherwise be lost with the closing part; the button is
              // absent while the title is being renamed, hence the optional call.
              toggle();
              titleButton.current?.focus();
            }}
          />
        </Collapsible>
      </Suspense>
    </div>
  );
});
