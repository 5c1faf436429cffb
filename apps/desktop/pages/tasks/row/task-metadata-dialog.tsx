/*
 * Lists a task's fields for debugging in a dialog. A hook turns the task into rows of label and
 * value, looking up names for its project and source in the data store, and the dialog prints them
 * in that order. Rows may carry no value, and the dialog alone turns that into "None".
 */
import { parseDueTime } from '@ostral/core/tasks/due-time';
import type { TaskStatus, TodoTask } from '@ostral/core/tasks/task';
import { taskNotes } from '@ostral/core/tasks/user-updates';
import { Fragment } from 'react';
import { useDataStore } from '../../stores/data/data-state';
import { cn } from '../../ui/cn';
import { Dialog, DialogDescription, DialogHeader, DialogPanel, DialogTitle } from '../../ui/dialog';

/**
 * Typed as a full Record, so a new TaskStatus fails to compile until it has a label here.
 */
const STATUS_LABELS: Record<TaskStatus, string> = {
  suggested: 'Suggested',
  todo: 'To do',
  in_progress: 'In progress',
  done: 'Done',
  canceled: 'Canceled',
};

/**
 * Tests for undefined, not for a falsy value, so the number 0 would still be formatted as a date.
 * The undefined locale means the user's own.
 */
const formatDate = (time: string | number | undefined) =>
  time === undefined
    ? undefined
    : new Date(time).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' });

function useMetadataRows(task: TodoTask): { label: string; value?: string | null; isCode?: boolean }[] {
  const project = useDataStore((state) => state.projects.find(({ id }) => id === task.projectId));
  // The search runs outside the selector, because a selector that built a new array on each call
  // would look changed every time. The first account with the task's `sourceId` wins: an
  // integration "Mail" with the account label "work" gives "Mail (work)", and without a label just
  // "Mail".
  const [source] = useDataStore((state) => state.integrations).flatMap(({ name, connectedAccounts = [] }) =>
    connectedAccounts
      .filter(({ id }) => id === task.sourceId)
      .map(({ accountLabel }) => (accountLabel ? `${name} (${accountLabel})` : name)),
  );
  // Where no project or source is found, the raw id is shown instead, which still helps in
  // debugging. The labels serve as React keys and must differ from each other.
  return [
    { label: 'Status', value: STATUS_LABELS[task.status] },
    { label: 'Goal ready', value: task.goalReady ? 'Yes' : 'No' },
    { label: 'Project', value: project?.name ?? task.projectId },
    { label: 'Origin', value: task.origin },
    { label: 'Source', value: source ?? task.sourceId },
    { label: 'Scheduled', value: formatDate(parseDueTime(task.scheduledAt)) },
    { label: 'Session', value: task.sessionId, isCode: true },
    { label: 'Updated', value: formatDate(task.updatedAt) },
    { label: 'Task ID', value: task.id, isCode: true },
    { label: 'Workspace ID', value: task.workspaceId, isCode: true },
    // The row, which shows them too, stays closed while the agent works.
    { label: 'Notes', value: taskNotes(task) },
  ];
}

export function TaskMetadataDialog({ task, onClose }: { task: TodoTask; onClose: () => void }) {
  const rows = useMetadataRows(task);
  // The dialog is open as long as it is mounted, so closing it is up to the parent, through
  // `onClose`. An empty string shows as "None" just like a missing value, and then gets the muted
  // style even in a code row.
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogPanel className="max-h-[80vh] max-w-170 overflow-y-auto">
        <DialogHeader>
          <DialogTitle>Task metadata</DialogTitle>
          <DialogDescription>Debug fields for this task.</DialogDescription>
        </DialogHeader>
        <dl
          data-testid="todo-task-metadata"
          className="grid select-text grid-cols-[minmax(88px,120px)_1fr] items-baseline gap-x-4 gap-y-2"
        >
          {rows.map(({ label, value, isCode }) => (
            <Fragment key={label}>
              <dt className="text-muted-foreground">{label}</dt>
              <dd
                className={cn(
                  'wrap-anywhere whitespace-pre-line',
                  value ? isCode && 'font-mono text-xs' : 'text-muted-foreground',
                )}
              >
                {value || 'None'}
              </dd>
            </Fragment>
          ))}
        </dl>
      </DialogPanel>
    </Dialog>
  );
}
