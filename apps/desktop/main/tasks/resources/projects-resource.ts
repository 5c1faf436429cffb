/*
 * Serves the list, create and update requests for a workspace's projects. Each request passes the
 * feature gate, has its params checked, and gets its workspace from the params together with the
 * window state in deps. The backend call then runs inside `answer`, where `dataOrThrow` unwraps
 * the reply. Both changes broadcast 'projects' only after the backend has accepted them, so a
 * failed one invalidates nothing.
 */
import type { ProjectsResource } from '@ostral/contract/resources/tasks';
import {
  newProjectSchema,
  type ProjectCommand,
  type ProjectPatch,
  projectCommandSchema,
} from '@ostral/core/tasks/project';
import { z } from 'zod';
import { answer } from '../../ipc/answer';
import type { ResourceHandlers } from '../../ipc/handlers';
import { resolveResourceWorkspaceId } from '../../ipc/resource-workspace';
import { dataOrThrow } from '../backend-answer';
import { gated, gatedList } from './gate';
import type { TaskResourceDeps } from './resource-deps';

const listParams = z.object({ workspaceId: z.uuid().optional() });
const createParams = listParams.extend({ input: newProjectSchema });
const updateParams = listParams.extend({ projectId: z.uuid(), command: projectCommandSchema });

/**
 * The last return covers every remaining type: 'archive' gives { archived: true } and anything
 * else { archived: false }. A new command type needs its own branch above it, or it would be sent
 * as an unarchive.
 */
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
      const workspaceId = resolveResourceWorkspaceId(params, windows);
      // The backend call takes one archived state at a time, so both are fetched in parallel and
      // joined, unarchived projects first. If either request fails the whole list fails, never
      // half of it.
      const fetchProjects = (archived: boolean) =>
        dataOrThrow(taskApi.listProjects(workspaceId, archived), 'projects list failed');
      return answer('Failed to load projects', 'unavailable', async () =>
        (await Promise.all([fetchProjects(false), fetchProjects(true)])).flat(),
      );
    }),

    create: gated(async (params) => {
      const { input } = createParams.parse(params);
      const workspaceId = resolveResourceWorkspaceId(params, windows);
      return answer('Failed to create project', 'retry', async () => {
        const request = taskApi.createProject(workspaceId, input);
        const project = await dataOrThrow(request, 'projects create failed');
        broadcastInvalidation('projects');
        return project;
      });
    }),

    update: gated(async (params) => {
      const { projectId, command } = updateParams.parse(params);
      const workspaceId = resolveResourceWorkspaceId(params, windows);
      return answer('Failed to update project', 'final', async () => {
        const request = taskApi.patchProject(workspaceId, projectId, toPatch(command));
        const project = await dataOrThrow(request, 'projects update failed');
        broadcastInvalidation('projects');
        return project;
      });
    }),
  };
}
