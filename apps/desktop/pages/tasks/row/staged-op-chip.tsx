/*
 * Shows a staged op on a task's row as a chip, and for a project or a time makes the chip a
 * picker. A new choice goes to the staging store as the target for this task id. The chip keeps no
 * state of its own; it draws the op it is given.
 */
import { parseDueTime } from '@ostral/core/tasks/due-time';
import { useDataStore } from '../../stores/data/data-state';
import { cn } from '../../ui/cn';
import { useNow } from '../../ui/use-now';
import { formatDueDayLabel } from '../model/task-dates';
import { ProjectPicker } from '../pickers/project-picker';
import { TaskSchedulePicker } from '../pickers/task-schedule-picker';
import { scheduleTarget, type TargetingOp } from '../staging/staged-ops';
import { taskStaging } from '../staging/task-staging-store';
import { CHIP, TaskChip } from './task-chip';

const ACCENT = 'bg-accent/12 text-foreground hover:bg-accent/20';

/** What a staged op would do to this task. A time or a project can be changed here, for this task alone. */
export function StagedOpChip({ taskId, op }: { taskId: string; op: TargetingOp }) {
  const projects = useDataStore((state) => state.projects);
  const now = useNow();
  // The hooks stand above this first return, since React needs them in the same order whatever the
  // kind of op.
  if (op.kind === 'archive') return <span className={CHIP}>Completed</span>;
  if (op.kind === 'delete')
    return <span className={cn(CHIP, 'bg-destructive/10 text-destructive-text')}>Delete</span>;

  if (op.kind === 'addToProject') {
    const name = projects.find(({ id }) => id === op.projectId)?.name;
    // A project that is not in the store has no name to show, so there is no chip.
    if (!name) return null;
    return (
      <ProjectPicker
        currentProjectId={op.projectId}
        onSelect={({ id }) => taskStaging.setRowOpTarget(taskId, { kind: 'addToProject', projectId: id })}
      >
        <TaskChip aria-label={`Staged: move to ${name}. Change project.`} className={ACCENT}>
          <span className="truncate">{name}</span>
        </TaskChip>
      </ProjectPicker>
    );
  }

  // The kinds handled above have returned, so what is left is a schedule op.
  const time = parseDueTime(op.scheduledAt);
  // clearSchedule wins over a time. Without it, a time that does not parse gives no label, and no
  // chip.
  const label = op.clearSchedule ? 'No schedule' : time && formatDueDayLabel(time, now);
  if (!label) return null;
  // The picker gives a time or null, which scheduleTarget turns into the op to store.
  return (
    <TaskSchedulePicker onChange={(chosen) => taskStaging.setRowOpTarget(taskId, scheduleTarget(chosen))}>
      <TaskChip aria-label={`Staged: ${label}. Change schedule.`} className={ACCENT}>
        {label}
      </TaskChip>
    </TaskSchedulePicker>
  );
}
