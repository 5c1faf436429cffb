import type { ProjectsResource } from '@ostral/contract/resources/tasks';
import {
  newProjectSchema,
  type ProjectCommand,
  type ProjectPatch,
  projectCommandSchema,
} from '@ostral/core/tasks/project';
import { z } from 'zod';
import type { ResourceHandlers } from '../../ipc/handlers';
import { resolveResourceWorkspaceId } from '../../ipc/resource-workspace';
import { dataOrThrow } from '../backend-answer';
import { answer, gated, gatedList, listFailure, retryable, terminal } from './answer';
import type { TaskResourceDeps } from './resource-deps';

const listParams = z.object({ workspaceId: z.uuid().optional() });
const createParams = listParams.extend({ input: newProjectSchema });
const updateParams = listParams.extend({ projectId: z.uuid(), command: projectCommandSchema });

function toPatch(command: ProjectCommand): ProjectPatch {
  if (command.type === 'rename') return { name: command.name };
  if (command.type === 'setIcon') return { icon: command.icon };
  return { archived: command.type === 'archive' };
}

export function createProjectsHandler(deps: TaskResourceDeps): ResourceHandlers<ProjectsResource> {
  const { taskApi, broadcastInvalidation, workspaceContextController: windows } = deps;
  return {
    list: gatedList(async (params) => {
      listParams.parse(params);
      const workspace = resolveResourceWorkspaceId(params, windows);
      if (!workspace.ok) return workspace.response;
      const fetchProjects = (archived: boolean) =>
        dataOrThrow(taskApi.listProjects(workspace.workspaceId, archived), 'projects list failed');
      return answer(
        { name: 'projects.list', style: listFailure, fallback: 'Failed to load projects' },
        async () => (await Promise.all([fetchProjects(false), fetchProjects(true)])).flat(),
      );
    }),

    create: gated(async (params) => {
      const { input } = createParams.parse(params);
      const workspace = resolveResourceWorkspaceId(params, windows);
      if (!workspace.ok) return workspace.response;
      return answer(
        { name: 'projects.create', style: retryable, fallback: 'Failed to create project' },
        async () => {
          const request = taskApi.createProject(workspace.workspaceId, input);
          const project = await dataOrThrow(request, 'projects create failed');
          broadcastInvalidation('projects');
          return project;
        },
      );
    }),

    update: gated(async (params) => {
      const { projectId, command } = updateParams.parse(params);
      const workspace = resolveResourceWorkspaceId(params, windows);
      if (!workspace.ok) return workspace.response;
      return answer(
        { name: 'projects.update', style: terminal, fallback: 'Failed to update project' },
        async () => {
          const request = taskApi.patchProject(workspace.workspaceId, projectId, toPatch(command));
          const project = await dataOrThrow(request, 'projects update failed');
          broadcastInvalidation('projects');
          return project;
        },
      );
    }),
  };
}
