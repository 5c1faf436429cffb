import {
  newScheduledDispatchSchema,
  scheduledDispatchPatchSchema,
} from '@ostral/core/tasks/scheduled-dispatch';
import type { Hono } from 'hono';
import { z } from 'zod';
import { answerData, readJson } from '../http/json';
import { dueQuery, workspacePageQuery } from '../http/list-query';
import type { Database } from '../storage/database';
import { requireWorkspace } from '../workspaces/workspace-store';
import {
  createFollowUp,
  endFollowUp,
  listDueFollowUps,
  listScheduledDispatches,
  requirePendingFollowUp,
  updateFollowUp,
} from './follow-up-store';
import { prepareFollowUp } from './task-prompts';
import { requireTask } from './task-store';

const BASE = '/api/v1/scheduled-task-dispatches';

const listQuery = workspacePageQuery.extend({
  status: z.enum(['scheduled', 'canceled', 'dispatched', 'failed']).optional(),
});
const failureBody = z.object({ failureMessage: z.string() });

export function followUpRoutes(app: Hono, db: Database): void {
  app.get(BASE, (c) => {
    const { workspaceId, ...query } = listQuery.parse(c.req.query());
    return answerData(c, listScheduledDispatches(db, requireWorkspace(db, workspaceId).id, query));
  });

  app.get(`${BASE}/due`, (c) => {
    const { now, limit } = dueQuery.parse(c.req.query());
    return answerData(c, listDueFollowUps(db, now, limit));
  });

  app.post(BASE, async (c) =>
    answerData(c, createFollowUp(db, await readJson(c, newScheduledDispatchSchema)), 201),
  );

  app.patch(`${BASE}/:id`, async (c) =>
    answerData(c, updateFollowUp(db, c.req.param('id'), await readJson(c, scheduledDispatchPatchSchema))),
  );

  app.post(`${BASE}/:id/prepare-delivery`, (c) => {
    const followUp = requirePendingFollowUp(db, c.req.param('id'));
    return answerData(c, prepareFollowUp(requireTask(db, followUp.taskId), followUp));
  });

  app.post(`${BASE}/:id/cancel`, (c) => answerData(c, endFollowUp(db, c.req.param('id'), 'canceled')));

  app.post(`${BASE}/:id/mark-dispatched`, (c) =>
    answerData(c, endFollowUp(db, c.req.param('id'), 'dispatched')),
  );

  app.post(`${BASE}/:id/mark-failed`, async (c) => {
    const { failureMessage } = await readJson(c, failureBody);
    return answerData(c, endFollowUp(db, c.req.param('id'), 'failed', failureMessage));
  });
}
