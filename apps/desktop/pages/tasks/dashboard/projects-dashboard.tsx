/*
 * Lays out the dashboard of Home: suggested tasks, today, the inbox and the projects in one
 * column, apps and files in the other. Tasks and projects come from the data store and are split
 * here, so the inbox gets only open tasks without a project, while the Today and project cards get
 * unfiltered lists and pick their own rows. Archived projects use the same cards in a section that
 * starts collapsed.
 */
import type { TaskProject } from '@ostral/core/tasks/project';
import { useMemo } from 'react';
import { navigate } from '../../routes/navigation';
import { useDataStore } from '../../stores/data/data-state';
import { watchForMove } from '../../stores/workspace/watch-for-move';
import { CollapsibleSection } from '../../ui/collapsible-section';
import { projectsClient } from '../actions/projects-client';
import { chooseProjectEmoji } from '../icons/choose-project-emoji';
import { isOpenTask } from '../model/section-tasks';
import { useProjectSessions } from '../model/use-project-sessions';
import { CreateProjectInput } from './create-project-input';
import { AppsCard, RecentFilesCard } from './sidebar-cards';
import { InboxCard, ProjectCard, SuggestedCard, TodayCard } from './task-cards';

function ProjectCards({ projects }: { projects: readonly TaskProject[] }) {
  const tasks = useDataStore((state) => state.tasks);
  // Groups once for all the cards instead of filtering the whole task list for each project. Tasks
  // without a project land under a key that no card looks up.
  const tasksByProject = useMemo(() => Map.groupBy(tasks, ({ projectId }) => projectId), [tasks]);
  const sessionsByProject = useProjectSessions();
  return projects.map((project) => (
    <ProjectCard
      key={project.id}
      project={project}
      tasks={tasksByProject.get(project.id) ?? []}
      sessionCount={sessionsByProject.get(project.id)?.length ?? 0}
    />
  ));
}

export function ProjectsDashboard() {
  const tasks = useDataStore((state) => state.tasks);
  const projects = useDataStore((state) => state.projects);
  const active = projects.filter(({ archived }) => !archived);
  const archived = projects.filter((project) => project.archived);

  async function createProject(name: string): Promise<boolean> {
    // Only the icons of active projects are passed as taken; those of archived ones are not.
    const icon = chooseProjectEmoji(name, new Set(active.map((project) => project.icon)));
    // Has to start before the request, so that it covers the whole wait. If the user has gone
    // elsewhere by then, the new project is not opened over what they are looking at.
    const hasMovedOn = watchForMove();
    const project = await projectsClient.create({ name, icon });
    if (project && !hasMovedOn()) navigate({ kind: 'project', projectId: project.id });
    // Still true when the navigation was skipped, since the project exists and the input should
    // close.
    return project !== undefined;
  }

  return (
    <div className="@container">
      <div className="grid @3xl:grid-cols-[minmax(0,1fr)_280px] grid-cols-1 items-start gap-3">
        <div className="flex flex-col gap-3">
          <SuggestedCard />
          <TodayCard tasks={tasks} />
          <InboxCard tasks={tasks.filter((task) => !task.projectId && isOpenTask(task))} />
          <ProjectCards projects={active} />
          <CreateProjectInput onSubmit={createProject} />
          {archived.length > 0 && (
            <CollapsibleSection collapsible defaultExpanded={false} label="Archived" count={archived.length}>
              <div className="flex flex-col gap-3 py-1">
                <ProjectCards projects={archived} />
              </div>
            </CollapsibleSection>
          )}
        </div>
        <div className="flex flex-col gap-3">
          <AppsCard />
          <RecentFilesCard />
        </div>
      </div>
    </div>
  );
}
