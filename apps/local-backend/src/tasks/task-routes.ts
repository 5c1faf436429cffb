/*
 * Serves the routes of tasks: listing, creating, reading, changing, and preparing a run. Bodies
 * and queries are parsed by their schemas here, and task-store does the reading and writing.
 * Preparing a run only checks the task and returns what task-prompts builds; the task itself stays
 * unchanged.
 */
import { pick } from '@ostral/core/records/pick';
import { executionRequestSchema } from '@ostral/core/tasks/prepared-delivery';
import {
  newTaskSchema,
  taskFiltersSchema,
  taskPatchSchema,
  taskRuntimePatchSchema,
} from '@ostral/core/tasks/task-input';
import type { Hono } from 'hono';
import { z } from 'zod';
import { ApiError } from '../http/api-error';
import { answerData, readJson } from '../http/json';
import { workspacePageQuery } from '../http/list-query';
import type { Database } from '../storage/database';
import { prepareRetry, prepareStart } from './task-prompts';
import { createTask, listTasks, requireTask, updateTask } from './task-store';

const BASE = '/api/v1/tasks';
/**
 * The short form of a task, for listings that need no description or labels.
 */
const LIST_ITEM_FIELDS = [
  'id',
  'title',
  'status',
  'projectId',
  'sessionId',
  'scheduledAt',
  'updatedAt',
] as const;

const listQuery = workspacePageQuery.extend(taskFiltersSchema.shape);
/**
 * The session id must not be empty: createTask tests it for truth, and an empty one would make an
 * ordinary user task instead of a suggestion.
 */
const suggestionBody = newTaskSchema.extend({ heartbeatSessionId: z.string().min(1) });

export function taskRoutes(app: Hono, db: Database): void {
  app.get(BASE, (c) => answerData(c, listTasks(db, listQuery.parse(c.req.query()))));

  app.get('/api/v1/task-list-items', (c) => {
    // Only the workspace and the page are parsed, so the filters of the full listing have no
    // effect here.
    const tasks = listTasks(db, workspacePageQuery.parse(c.req.query()));
    return answerData(
      c,
      tasks.map((task) => pick(task, LIST_ITEM_FIELDS)),
    );
  });

  app.post(BASE, async (c) => answerData(c, createTask(db, await readJson(c, newTaskSchema)), 201));

  app.post(`${BASE}/heartbeat`, async (c) =>
    answerData(c, createTask(db, await readJson(c, suggestionBody)), 201),
  );

  app.get(`${BASE}/:id`, (c) => answerData(c, requireTask(db, c.req.param('id'))));

  app.patch(`${BASE}/:id`, async (c) =>
    answerData(c, updateTask(db, c.req.param('id'), await readJson(c, taskPatchSchema))),
  );

  // Ends in the same updateTask as the route above; only the schema, and so the fields it accepts,
  // differs.
  app.patch(`${BASE}/:id/runtime`, async (c) =>
    answerData(c, updateTask(db, c.req.param('id'), await readJson(c, taskRuntimePatchSchema))),
  );

  app.post(`${BASE}/:id/prepare-execution`, async (c) => {
    const { intent, instruction } = await readJson(c, executionRequestSchema);
    const task = requireTask(db, c.req.param('id'));
    // The app asks this for every todo that is typed, and here each run is paid with the user's own key.
    if (intent === 'optimistic_start')
      throw new ApiError(
        409,
        'tasks/optimistic-start-declined',
        'A task starts only when the user starts it.',
      );
    // Must come before the session check, since a task that is retried usually has a session
    // already.
    if (intent === 'retry') return answerData(c, prepareRetry(task, instruction));
    if (task.sessionId) throw new ApiError(409, 'tasks/already-started', 'The task already has a session.');
    return answerData(c, prepareStart(task, instruction));
  });
}
