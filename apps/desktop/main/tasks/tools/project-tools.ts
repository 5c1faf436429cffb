/*
 * Builds the tools through which an agent reads and changes the projects of one workspace. The
 * kind of session decides the set: a heartbeat gets the list alone, and other kinds also get the
 * tools that write. Each handler passes the workspace id from the context, never from the agent,
 * to the task operations and wraps the outcome in a shared result view. Renaming, archiving and
 * restoring all end in the same update operation with different fields.
 */
import { type SdkTool, tool } from '@ostral/claude-agent-sdk/tools';
import { projectFields } from '@ostral/core/tasks/project';
import { errorResult } from '@ostral/shared/session-tools/tool-result';
import { z } from 'zod';
import type { TasksServerContext } from '../../session-runtime/ports';
import type { TaskToolDeps } from './tool-deps';
import { itemResult, listResult, projectToolView } from './tool-views';

const projectResult = itemResult('project', projectToolView);
const projectsResult = listResult('projects', projectToolView);

/**
 * Shared by update and archive. Restore describes its own id, because the default list leaves
 * archived projects out.
 */
const listedProjectId = z.uuid().describe('An id returned by list_projects.');

/** A heartbeat sweep may read projects but not change them. */
export function createProjectTools(
  { kind, workspaceId }: TasksServerContext,
  { operations }: TaskToolDeps,
): SdkTool[] {
  // Affects both the wording of the list tool's description and which tools are returned.
  const isSweep = kind === 'heartbeat';
  // Built before the branch because both sets contain it. An omitted include_archived is passed on
  // as undefined.
  const listProjects = tool(
    'list_projects',
    `List the user's projects, which a task can be given as its project_id. Call this ${isSweep ? 'near the start of every sweep' : 'before you assign or create a project'}, and do not invent project IDs.`,
    {
      include_archived: z
        .boolean()
        .optional()
        .describe('Also list archived projects (default false). A task cannot be put into one.'),
    },
    async (args) => projectsResult(await operations.listProjects(workspaceId, args.include_archived)),
  );
  // The limit on a sweep is kept here, by not offering the writing tools at all; their handlers
  // don't check the kind again.
  if (isSweep) return [listProjects];

  // In update_project only undefined counts as missing. A call with just the project_id is
  // answered with an error before any operation runs, while icon null counts as a change and is
  // passed on with name undefined. Archive and restore send nothing but the archived flag, so they
  // leave name and icon out of the update.
  return [
    listProjects,
    tool(
      'create_project',
      'Create a project, only when no active one fits. Names are unique in the workspace, ignoring case and counting archived projects.',
      {
        name: projectFields.name.describe('The name that the user sees.'),
        icon: projectFields.icon.optional().describe('An icon for the project, such as one emoji.'),
      },
      async (input) => projectResult(await operations.createProject(workspaceId, input)),
    ),
    tool(
      'update_project',
      'Rename a project or change its icon. Call list_projects first. To archive or restore one, use archive_project or restore_project.',
      {
        project_id: listedProjectId,
        name: projectFields.name.optional().describe('The new name, unique in the workspace, ignoring case.'),
        icon: projectFields.icon.optional().describe('The new icon, or null to clear it.'),
      },
      async ({ project_id: id, name, icon }) =>
        name === undefined && icon === undefined
          ? errorResult('Provide name, icon, or both.')
          : projectResult(await operations.updateProject(workspaceId, id, { name, icon })),
    ),
    tool(
      'archive_project',
      'Hide a project from the default list. Its tasks stay in it, but it cannot be given to new or moved tasks. Call list_projects first.',
      { project_id: listedProjectId },
      async (args) =>
        projectResult(await operations.updateProject(workspaceId, args.project_id, { archived: true })),
    ),
    tool(
      'restore_project',
      'Bring an archived project back into the default list, so that tasks can be given to it again. Call list_projects with include_archived first.',
      { project_id: z.uuid().describe('An id returned by list_projects with include_archived.') },
      async (args) =>
        projectResult(await operations.updateProject(workspaceId, args.project_id, { archived: false })),
    ),
  ];
}
