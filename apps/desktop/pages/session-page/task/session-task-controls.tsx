/*
 * Puts two pickers for one task behind icon buttons, one for its schedule and one for its project.
 * A choice is written through taskActions, and the buttons draw from the task prop, with no copy
 * of the task kept here.
 */
import { parseDueTime } from '@ostral/core/tasks/due-time';
import type { TodoTask } from '@ostral/core/tasks/task';
import { Calendar, FolderInput } from 'lucide-react';
import { taskActions } from '../../tasks/actions/task-actions';
import { formatStagedTime } from '../../tasks/model/task-dates';
import { ProjectPicker } from '../../tasks/pickers/project-picker';
import { TaskSchedulePicker } from '../../tasks/pickers/task-schedule-picker';
import { IconButton } from '../../ui/icon-button';
import { useNow } from '../../ui/use-now';

/** The schedule and the project of a task, in the header of its session. */
export function SessionTaskControls({ task }: { task: TodoTask }) {
  const now = useNow();
  // Undefined stands for no due time: the button then shows the icon alone and offers to set one.
  // The checks below compare with undefined and not by truthiness, so a time of 0 would still
  // count as set.
  const due = parseDueTime(task.scheduledAt);
  return (
    <>
      <TaskSchedulePicker onChange={(time) => taskActions.setSchedule(task.id, time)}>
        <IconButton
          label={due === undefined ? 'Set schedule' : 'Edit schedule'}
          className="w-auto gap-1 px-1.5 text-xs"
        >
          <Calendar />
          {due !== undefined && formatStagedTime(due, now)}
        </IconButton>
      </TaskSchedulePicker>
      <ProjectPicker
        currentProjectId={task.projectId}
        onSelect={({ id }) => taskActions.toggleProject(task, id)}
      >
        <IconButton label="Add to project">
          <FolderInput />
        </IconButton>
      </ProjectPicker>
    </>
  );
}
