/*
 * Draws groups of tasks as titled sections: the open ones in the order of `OPEN_GROUPS`, then the
 * completed ones. A function in `onAdd` gives its group a form for new tasks.
 */
import { CollapsibleSection } from '../../ui/collapsible-section';
import { OPEN_GROUPS, type TaskGroup, type TaskGroups } from '../model/section-tasks';
import { AddTaskForm } from './add-task-form';
import { TaskList } from './task-list';
import type { AddTask } from './use-task-draft';

const LABELS: Record<TaskGroup, string> = {
  today: 'Today',
  inProgress: 'In Progress',
  tasks: 'Tasks',
  waiting: 'Waiting',
  later: 'Later',
  completed: 'Completed',
};

interface TaskGroupSectionsProps {
  groups: TaskGroups;
  /** A group that can be added to shows even when it is empty. */
  onAdd?: Partial<Record<TaskGroup, AddTask>>;
}

export function TaskGroupSections({ groups, onAdd = {} }: TaskGroupSectionsProps) {
  return [...OPEN_GROUPS, 'completed' as const].map((group) => {
    const [tasks, add] = [groups[group], onAdd[group]];
    if (tasks.length === 0 && !add) return null;
    // The form gets no `listId`, so its label, such as "Add a task to Later", also identifies its
    // draft. A new wording in `LABELS` would part the form from text begun under the old one.
    return (
      <CollapsibleSection
        key={group}
        label={LABELS[group]}
        count={tasks.length}
        collapsible={group !== 'today'}
        defaultExpanded={group !== 'completed'}
        persistentChild={add && <AddTaskForm ariaLabel={`Add a task to ${LABELS[group]}`} onAdd={add} />}
      >
        <TaskList tasks={tasks} />
      </CollapsibleSection>
    );
  });
}
