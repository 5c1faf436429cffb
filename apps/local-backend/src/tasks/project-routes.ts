/*
 * Serves the routes that list, create and change projects, and leaves the storing to
 * project-store. Every request names its workspace, in the query or in the body, and that
 * workspace is looked up before any project is.
 */
import { newProjectSchema, projectPatchSchema } from '@ostral/core/tasks/project';
import type { Hono } from 'hono';
import { z } from 'zod';
import { answerData, readJson } from '../http/json';
import { workspacePageQuery } from '../http/list-query';
import type { Database } from '../storage/database';
import { requireWorkspace } from '../workspaces/workspace-store';
import { createProject, listProjects, requireProject, updateProject } from './project-store';

const BASE = '/api/v1/projects';

/**
 * stringbool reads "false" as false, where a plain coercion would take any non-empty text as true.
 */
const listQuery = workspacePageQuery.extend({ archived: z.stringbool().default(false) });
const createBody = newProjectSchema.extend({ workspaceId: z.string() });
const patchBody = projectPatchSchema.extend({ workspaceId: z.string() });

export function projectRoutes(app: Hono, db: Database): void {
  app.get(BASE, (c) => {
    const { workspaceId, ...query } = listQuery.parse(c.req.query());
    return answerData(c, listProjects(db, requireWorkspace(db, workspaceId).id, query));
  });

  app.post(BASE, async (c) => {
    const { workspaceId, ...input } = await readJson(c, createBody);
    return answerData(c, createProject(db, requireWorkspace(db, workspaceId).id, input), 201);
  });

  app.patch(`${BASE}/:id`, async (c) => {
    const { workspaceId, ...patch } = await readJson(c, patchBody);
    // The lookup is bound to the workspace, so the id of another workspace's project answers not
    // found.
    const project = requireProject(db, requireWorkspace(db, workspaceId).id, c.req.param('id'));
    return answerData(c, updateProject(db, project, patch));
  });
}
