/*
 * Renders the pages that show one slice of the tasks: today, a label or an app. Each page chooses
 * its tasks, title and icon, and a shared layout groups the tasks, counts the open ones and picks
 * between the list and an empty note. The label and app pages first resolve their subject by id
 * and show a substitute page when there is none.
 */
import type { TodoTask } from '@ostral/core/tasks/task';
import { countOf } from '@ostral/core/text/count-of';
import { Sun, Tag } from 'lucide-react';
import type { ReactNode } from 'react';
import { SourceIcon } from '../../sources/source-icon';
import { useResource } from '../../stores/data/data-hooks';
import { useDataStore } from '../../stores/data/data-state';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { TaskGroupSections } from '../lists/task-group-sections';
import { tasksOfApp } from '../model/app-tasks';
import { OPEN_GROUPS, sectionTasks, selectTodayTasks, tasksIn } from '../model/section-tasks';
import { useSectioning } from '../model/use-sectioning';
import { tasksForLabel } from '../tasks-for-label';
import { TasksPageBody, TasksPageNote } from './tasks-page-body';
import { TasksPageHeader } from './tasks-page-header';

const TILE = 'size-6 rounded-md p-1.25';

interface TaskSlicePageProps {
  title: string;
  icon: ReactNode;
  tasks: readonly TodoTask[];
  emptyText: string;
  /**
   * Receives the count of open tasks alone; completed ones are not in it.
   */
  summarize?: (openCount: number) => string;
}

function TaskSlicePage({
  title,
  icon,
  tasks,
  emptyText,
  summarize = (count) => countOf(count, 'todo'),
}: TaskSlicePageProps) {
  const groups = sectionTasks(tasks, useSectioning());
  const openCount = tasksIn(groups, OPEN_GROUPS).length;
  // Completed tasks are enough to show the list: 0 open and 2 completed give the groups under a
  // summary made from 0. The empty text needs both counts to be 0.
  return (
    <>
      <TasksPageHeader title={title} titleLeading={icon} summary={summarize(openCount)} />
      <TasksPageBody>
        {openCount + groups.completed.length > 0 ? (
          <TaskGroupSections groups={groups} />
        ) : (
          <TasksPageNote>{emptyText}</TasksPageNote>
        )}
      </TasksPageBody>
    </>
  );
}

/**
 * Labels and apps are resources that TasksPageBody does not wait for, so the caller says whether
 * its list has loaded. Until then the note is withheld, or it would flash up for a subject that
 * does exist.
 */
function MissingSubjectPage({ title, isKnownMissing }: { title: 'Label' | 'App'; isKnownMissing: boolean }) {
  return (
    <>
      <TasksPageHeader title={title} />
      <TasksPageBody>
        {isKnownMissing && <TasksPageNote>This {title.toLowerCase()} view no longer exists.</TasksPageNote>}
      </TasksPageBody>
    </>
  );
}

/**
 * The sectioning is used twice, here to select the tasks and in TaskSlicePage to group the
 * selection.
 */
export function TodayPage() {
  const tasks = useDataStore((state) => state.tasks);
  return (
    <TaskSlicePage
      title="Today"
      icon={<Sun className={`${TILE} bg-info/12 text-info-text`} />}
      tasks={selectTodayTasks(tasks, useSectioning())}
      emptyText="Nothing scheduled for today."
      summarize={(count) => `${count} scheduled`}
    />
  );
}

export function LabelViewPage({ match: { labelId } }: { match: { labelId: string } }) {
  const workspaceId = useActiveWorkspaceId();
  const tasks = useDataStore((state) => state.tasks);
  const { data: labels, loaded } = useResource('taskLabels');
  // Looked up by id, so a renamed label keeps its page and gets its new title.
  const label = labels.find(({ id }) => id === labelId);
  if (!label) return <MissingSubjectPage title="Label" isKnownMissing={loaded} />;
  return (
    <TaskSlicePage
      title={label.name}
      icon={<Tag className={`${TILE} bg-accent/12 text-accent`} />}
      tasks={tasksForLabel(tasks, labelId, workspaceId)}
      emptyText="No tasks with this label yet."
    />
  );
}

export function AppViewPage({ match: { appId } }: { match: { appId: string } }) {
  const tasks = useDataStore((state) => state.tasks);
  const { data: apps, loaded } = useResource('integrations');
  const app = apps.find(({ id }) => id === appId);
  // Must come before the slice page, which reads the name and icon of the app.
  if (!app) return <MissingSubjectPage title="App" isKnownMissing={loaded} />;
  return (
    <TaskSlicePage
      title={app.name}
      icon={<SourceIcon name={app.name} icon={app.icon} size="sm" />}
      tasks={tasksOfApp(app, tasks)}
      emptyText="No tasks from this app yet."
    />
  );
}
