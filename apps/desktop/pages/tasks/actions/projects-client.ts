import {
  DEFAULT_PROJECT,
  type NewProject,
  type ProjectCommand,
  type TaskProject,
} from '@ostral/core/tasks/project';
import { useDataStore } from '../../stores/data/data-state';
import { mutateResource } from '../../stores/data/data-store';
import { appToast } from '../../ui/app-toast';
import { dataOrToast } from './task-requests';

export const MAX_PROJECT_NAME_CHARS = 80;

/** Names are unique in a workspace, ignoring case and counting archived projects. */
function findByName(name: string): TaskProject | undefined {
  const wanted = name.trim().toLowerCase();
  return useDataStore.getState().projects.find((project) => project.name.trim().toLowerCase() === wanted);
}

/** The backend would refuse a taken name too, but with only a status to show for it. */
function isNameFree(name: string, failure: string, ownId?: string): boolean {
  const holder = findByName(name);
  if (!holder || holder.id === ownId) return true;
  const description = `${holder.archived ? 'An archived' : 'Another'} project is already named "${holder.name}".`;
  appToast.error(failure, { description });
  return false;
}

function nextUntitledProjectName(): string {
  let name = 'Untitled';
  for (let number = 2; findByName(name); number += 1) name = `Untitled ${number}`;
  return name;
}

async function create(input: NewProject): Promise<TaskProject | undefined> {
  const failure = 'Could not create project';
  if (!isNameFree(input.name, failure)) return undefined;
  const project = await dataOrToast(mutateResource('projects', 'create', { input }), failure);
  if (!project) return undefined;
  // Callers go on to show the project, which must not look deleted until the list is fetched again.
  useDataStore.setState(({ projects }) => ({
    projects: projects.some(({ id }) => id === project.id) ? projects : [...projects, project],
  }));
  return project;
}

/** In its own workspace: a begun name is saved as its field goes, when the window may already show another. */
const update = ({ id: projectId, workspaceId }: TaskProject, command: ProjectCommand) =>
  dataOrToast(
    mutateResource('projects', 'update', { workspaceId, projectId, command }),
    'Could not update project',
  );

/** What the screens do to a project. Each answers the project, or nothing after telling the user why it failed. */
export const projectsClient = {
  create,
  setIcon: (project: TaskProject, icon: string | null) => update(project, { type: 'setIcon', icon }),
  toggleArchived: (project: TaskProject) =>
    update(project, { type: project.archived ? 'unarchive' : 'archive' }),

  async rename(project: TaskProject, typed: string) {
    const name = typed.slice(0, MAX_PROJECT_NAME_CHARS);
    return isNameFree(name, 'Could not rename project', project.id)
      ? update(project, { type: 'rename', name })
      : undefined;
  },

  createUntitled: () => create({ name: nextUntitledProjectName() }),

  createOrRestoreDefault() {
    const existing = findByName(DEFAULT_PROJECT.name);
    return existing ? update(existing, { type: 'unarchive' }) : create(DEFAULT_PROJECT);
  },
};
