/*
 * Renders the facts of a task that can be pressed: its labels, project, due date and next
 * follow-up. A label leads to its list of tasks, while the others open a picker whose choice goes
 * to taskActions. The chips keep no copy of what they show, so they change when the task or the
 * store does. Those with a time take the present from useNow and vanish if their time is missing
 * or unreadable.
 */
import { parseDueTime } from '@ostral/core/tasks/due-time';
import type { TaskProject } from '@ostral/core/tasks/project';
import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import { isFinishedTask, type TodoTask } from '@ostral/core/tasks/task';
import { Calendar, Clock } from 'lucide-react';
import { navigate } from '../../routes/navigation';
import { useDataStore } from '../../stores/data/data-state';
import { cn } from '../../ui/cn';
import { useNow } from '../../ui/use-now';
import { taskActions } from '../actions/task-actions';
import { ProjectGlyph } from '../icons/project-glyph';
import { formatDueDayLabel, formatStagedTime, parseTime } from '../model/task-dates';
import { ProjectPicker } from '../pickers/project-picker';
import { TaskSchedulePicker } from '../pickers/task-schedule-picker';
import { TaskChip } from './task-chip';

export function TaskLabelChips({ labelIds }: { labelIds: readonly string[] }) {
  const labels = useDataStore((state) => state.taskLabels);
  // Goes through the store's labels, not through `labelIds`, so the store's order counts and an
  // unknown id yields no chip. With a, b, c in the store and the ids c, a, x, the chips are a and
  // c.
  return labels
    .filter(({ id }) => labelIds.includes(id))
    .map(({ id, name }) => (
      <TaskChip
        key={id}
        aria-label={`View ${name} tasks`}
        className="min-w-14 shrink"
        onClick={() => navigate({ kind: 'label', labelId: id })}
      >
        <span className="size-1.5 shrink-0 rounded-full bg-current" />
        <span className="truncate">{name}</span>
      </TaskChip>
    ));
}

/**
 * On narrow windows the name is hidden and the glyph stands alone; the aria-label still gives the
 * name.
 */
export function TaskProjectChip({ task, project }: { task: TodoTask; project: TaskProject }) {
  return (
    <ProjectPicker currentProjectId={project.id} onSelect={({ id }) => taskActions.toggleProject(task, id)}>
      <TaskChip aria-label={`Project: ${project.name}. Change project.`}>
        <ProjectGlyph icon={project.icon} className="text-xs" />
        <span className="truncate max-lg:hidden">{project.name}</span>
      </TaskChip>
    </ProjectPicker>
  );
}

/** `isSuperseded` while a staged change would set or clear the date. */
export function TaskDueChip({ task, isSuperseded }: { task: TodoTask; isSuperseded: boolean }) {
  // Called ahead of the early return, since hooks must run in the same order on each render.
  const now = useNow();
  const due = parseDueTime(task.scheduledAt);
  if (due === undefined) return null;
  const label = formatDueDayLabel(due, now);
  // A due time equal to `now` is not yet overdue, and a finished task is not marked overdue
  // however old its date.
  const isOverdue = due < now && !isFinishedTask(task);
  return (
    <TaskSchedulePicker onChange={(time) => taskActions.setSchedule(task.id, time)}>
      <TaskChip
        aria-label={`${isOverdue ? 'Overdue:' : 'Due'} ${label}. Change due date.`}
        className={cn(
          isOverdue && 'text-destructive-text dark:bg-background',
          isSuperseded && 'line-through opacity-60',
        )}
      >
        <Calendar />
        {label}
      </TaskChip>
    </TaskSchedulePicker>
  );
}

/** The earliest of a task's pending follow-ups, and how many more there are. */
export function TaskContinuationChip({ continuations }: { continuations: readonly ScheduledTaskDispatch[] }) {
  const now = useNow();
  // toSorted makes a copy, which leaves the caller's array in its order. An empty list gives
  // undefined for `earliest`.
  const [earliest] = continuations.toSorted((a, b) => Date.parse(a.runAt) - Date.parse(b.runAt));
  const runAt = parseTime(earliest?.runAt);
  if (!earliest || runAt === undefined) return null;
  const when = formatStagedTime(runAt, now);
  // Includes the earliest one: three continuations show its time with "+2", while the aria-label
  // says 3.
  const count = continuations.length;
  // The picker acts on the earliest continuation alone. Clearing the time cancels that one, and
  // the others keep their times.
  return (
    <TaskSchedulePicker
      clearLabel="Cancel follow-up"
      onChange={(time) =>
        time === null
          ? taskActions.cancelContinuation(earliest.id)
          : taskActions.rescheduleContinuation(earliest.id, time)
      }
    >
      <TaskChip
        className="max-w-none"
        aria-label={
          count > 1
            ? `Edit earliest scheduled continuation for ${when}. ${count} scheduled continuations.`
            : `Edit scheduled continuation for ${when}`
        }
      >
        <Clock />
        {count > 1 ? `${when} +${count - 1}` : when}
      </TaskChip>
    </TaskSchedulePicker>
  );
}
