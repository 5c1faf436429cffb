/*
 * Builds the sections of the board from tasks, projects and the stored orders. Tasks are grouped
 * by section id, sectionTasks splits each group into open and completed ones, and splitByOrder
 * then applies the stored order to the open tasks and to the active sections. Stored orders may be
 * stale: they neither hide nor invent an item.
 */
import type { TaskProject } from '@ostral/core/tasks/project';
import type { TodoTask } from '@ostral/core/tasks/task';
import { OPEN_GROUPS, type Sectioning, sectionTasks, tasksIn } from './section-tasks';

export interface TaskSection {
  id: string;
  label: string;
  /** Absent for the tasks that have no project. */
  project?: TaskProject;
  items: TodoTask[];
  completedItems: TodoTask[];
}

export interface ProjectSections {
  active: TaskSection[];
  archived: TaskSection[];
}

export function sectionIdOf(projectId: string | null | undefined): string {
  return projectId ? `project:${projectId}` : 'unassigned';
}

function splitByOrder<Item extends { id: string }>(items: readonly Item[], order: readonly string[]) {
  // The set drops repeated ids, so no item is placed twice; ids that match no item vanish in the
  // flatMap below.
  const named = new Set(order);
  const byId = new Map(items.map((item) => [item.id, item]));
  return {
    placed: [...named].flatMap((id) => byId.get(id) ?? []),
    unplaced: items.filter(({ id }) => !named.has(id)),
  };
}

/** Tasks that nobody has placed yet stand above the arranged ones. */
function applyStoredTaskOrder(tasks: readonly TodoTask[], order: readonly string[]): TodoTask[] {
  const { placed, unplaced } = splitByOrder(tasks, order);
  return [...unplaced, ...placed];
}

interface StoredOrders {
  sectionOrder: readonly string[];
  getTaskOrder: (sectionId: string) => readonly string[];
}

export function buildOrderedProjectSections(
  tasks: readonly TodoTask[],
  projects: readonly TaskProject[],
  { sectionOrder, getTaskOrder }: StoredOrders,
  sectioning: Sectioning,
): ProjectSections {
  // A task whose project is not in the list joins the unassigned section, or it would show
  // nowhere.
  const known = new Set(projects.map(({ id }) => id));
  const bySection = Map.groupBy(tasks, ({ projectId }) =>
    sectionIdOf(projectId && known.has(projectId) ? projectId : null),
  );

  function sectionOf(project?: TaskProject): TaskSection {
    const id = sectionIdOf(project?.id);
    // Suggested tasks are in none of these groups, so a section with nothing else counts as empty.
    const groups = sectionTasks(bySection.get(id) ?? [], sectioning);
    return {
      id,
      label: project ? project.name || 'Untitled project' : 'Tasks',
      project,
      items: applyStoredTaskOrder(tasksIn(groups, OPEN_GROUPS), getTaskOrder(id)),
      completedItems: groups.completed,
    };
  }

  const sectionsOf = (archived: boolean) =>
    projects.filter((project) => project.archived === archived).map((project) => sectionOf(project));
  // Unlike tasks, sections without a stored place come after the placed ones.
  const { placed, unplaced } = splitByOrder(sectionsOf(false), sectionOrder);
  // The unassigned section leads whatever the stored order says, and only when it holds tasks.
  // Active projects show even when empty, archived ones do not.
  return {
    active: [...[sectionOf()].filter(holdsTasks), ...placed, ...unplaced],
    archived: sectionsOf(true).filter(holdsTasks),
  };
}

function holdsTasks({ items, completedItems }: TaskSection): boolean {
  return items.length > 0 || completedItems.length > 0;
}
