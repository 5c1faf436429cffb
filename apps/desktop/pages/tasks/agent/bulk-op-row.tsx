/*
 * Renders the lines within a card of staged ops: one for an op on existing tasks, another for each
 * task to be created. The rows keep no state of their own; they show the staged values and send
 * each edit to `taskStaging`, which finds the op by `opIndex` and a new task by its `clientId`
 * too. `opIndex` must therefore be the position among all staged ops, not within the card.
 * Projects and labels are staged as ids, and their names come from the data store.
 */
import { countOf } from '@ostral/core/text/count-of';
import { Bookmark, Calendar, ChevronDown, type LucideIcon, X } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useDataStore } from '../../stores/data/data-state';
import { Button } from '../../ui/button';
import { IconButton } from '../../ui/icon-button';
import { ProjectPicker } from '../pickers/project-picker';
import { TaskSchedulePicker } from '../pickers/task-schedule-picker';
import { CHIP } from '../row/task-chip';
import { type StagedNewTask, scheduleTarget, type TargetingOp } from '../staging/staged-ops';
import { taskStaging } from '../staging/task-staging-store';
import { stagedTimeText } from './op-wording';

/**
 * The caller's props follow `variant` and `size`, so they can override both.
 */
function TargetButton({
  icon: Icon,
  children,
  ...button
}: ComponentProps<typeof Button> & { icon: LucideIcon }) {
  return (
    <>
      <span className="text-muted-foreground">→</span>
      <Button variant="outline" size="xs" {...button}>
        <Icon />
        <span className="max-w-32 truncate">{children}</span>
        <ChevronDown className="text-muted-foreground" />
      </Button>
    </>
  );
}

/**
 * An op that archives or deletes shows only its count, as it has no target to choose.
 */
export function TargetingOpRow({ op, opIndex }: { op: TargetingOp; opIndex: number }) {
  const projects = useDataStore((state) => state.projects);
  // A pick changes the staged op, not the tasks. `clearSchedule` is tested before the time, and a
  // missing or unreadable time, like a project that is not in the store, leaves the invitation to
  // pick one.
  return (
    <div className="flex flex-wrap items-center gap-2">
      <span className={CHIP}>{countOf(op.taskIds.length, 'item')}</span>
      {op.kind === 'schedule' && (
        <TaskSchedulePicker onChange={(time) => taskStaging.setOpTarget(opIndex, scheduleTarget(time))}>
          <TargetButton icon={Calendar}>
            {op.clearSchedule ? 'Clear schedule' : (stagedTimeText(op.scheduledAt) ?? 'Pick a time')}
          </TargetButton>
        </TaskSchedulePicker>
      )}
      {op.kind === 'addToProject' && (
        <ProjectPicker
          currentProjectId={op.projectId}
          onSelect={({ id }) => taskStaging.setOpTarget(opIndex, { kind: 'addToProject', projectId: id })}
        >
          <TargetButton icon={Bookmark}>
            {projects.find(({ id }) => id === op.projectId)?.name ?? 'Pick a project'}
          </TargetButton>
        </ProjectPicker>
      )}
    </div>
  );
}

/**
 * `number` counts from 1 and serves only the field's label. Edits go by `clientId`, which stays
 * the same while the title changes.
 */
export function NewTaskRow({
  task,
  opIndex,
  number,
}: {
  task: StagedNewTask;
  opIndex: number;
  number: number;
}) {
  // An id that matches no project gives no chip.
  const project = useDataStore(({ projects }) => projects.find(({ id }) => id === task.projectId));
  // The filter stays outside the selector because it makes a new array each time, which the store
  // would take for a change. Chips follow the store's order of labels, not that of `labelIds`, and
  // unknown ids drop out.
  const labels = useDataStore((state) => state.taskLabels).filter(({ id }) => task.labelIds?.includes(id));
  // Undefined for a missing or unreadable time, so there is no chip. A row without chips hides
  // their container through `empty:hidden`.
  const when = stagedTimeText(task.scheduledAt);
  return (
    <div className="rounded-lg bg-foreground/3 p-1">
      <div className="flex items-center gap-1">
        <input
          value={task.title}
          aria-label={`Task title ${number}`}
          className="focus-ring h-6 min-w-0 flex-1 truncate rounded-md px-1.5"
          onChange={(event) => taskStaging.updateOpNewTaskTitle(opIndex, task.clientId, event.target.value)}
        />
        <IconButton
          size="sm"
          label={`Remove "${task.title}"`}
          tooltip="Remove"
          onClick={() => taskStaging.removeOpNewTask(opIndex, task.clientId)}
        >
          <X />
        </IconButton>
      </div>
      <div className="flex flex-wrap gap-1 p-1 empty:hidden">
        {project && (
          <span className={CHIP}>
            <Bookmark />
            <span className="truncate">{project.name}</span>
          </span>
        )}
        {labels.map(({ id, name }) => (
          <span key={id} className={CHIP}>
            <span className="truncate">#{name}</span>
          </span>
        ))}
        {when && (
          <span className={CHIP}>
            <Calendar />
            {when}
          </span>
        )}
      </div>
    </div>
  );
}
