/*
 * Regroups the tasks of the project sections by due date, one collapsible section per bucket, with
 * all completed tasks in one list at the end. A task added inside a bucket is given that bucket's
 * due date.
 */
import { CollapsibleSection } from '../../ui/collapsible-section';
import { taskActions } from '../actions/task-actions';
import { AddTaskForm } from '../lists/add-task-form';
import { PagedCompletedSection } from '../lists/paged-completed-section';
import { TaskList } from '../lists/task-list';
import { sortClosedTasks } from '../model/section-tasks';
import { bucketDueDate, buildTodoBuckets } from '../model/todo-buckets';
import { useProjectSections } from '../model/use-project-sections';
import { useSectioning } from '../model/use-sectioning';

/** The tasks of all projects by when they are due. */
export function TodoBuckets() {
  const { active, archived } = useProjectSections();
  const { now } = useSectioning();
  // Archived projects are included, so their open tasks still turn up when due.
  const sections = [...active, ...archived];
  const openTasks = sections.flatMap(({ items }) => items);
  // Completed tasks arrive as one list per section, so they are sorted again after joining;
  // otherwise they would stay grouped by project.
  return (
    <>
      {buildTodoBuckets(openTasks, now).map(({ bucket, label, items }) => (
        <CollapsibleSection
          key={bucket}
          collapsible
          label={label}
          count={items.length}
          persistentChild={
            <AddTaskForm
              ariaLabel={`Add a task to ${label}`}
              onAdd={(text) => taskActions.quickAdd(text, bucketDueDate(bucket))}
            />
          }
        >
          <TaskList tasks={items} />
        </CollapsibleSection>
      ))}
      <PagedCompletedSection
        items={sortClosedTasks(sections.flatMap(({ completedItems }) => completedItems))}
      />
    </>
  );
}
