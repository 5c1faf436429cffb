/*
 * Exposes the reply watches over HTTP: which cards still wait, the report of a reply, and the
 * session wakes that ended watches become. Every route but the due list resolves a workspace
 * first, and the state itself changes in the functions called here. A caller fetches the due wakes
 * and marks each as dispatched or failed; one left unmarked stays due.
 */
import type { Context, Hono } from 'hono';
import { z } from 'zod';
import { notFound } from '../http/api-error';
import { answerData, readJson } from '../http/json';
import { requireWorkspace } from '../workspaces/workspace-store';
import type { CardStorage } from './card-log';
import {
  listDueSessionWakes,
  listReplyWatchers,
  resolveReplyWatches,
  settleSessionWake,
} from './reply-watches';

const WAKES = '/api/v1/scheduled-task-dispatches/session-wakes';

const replyBody = z.object({
  workspaceId: z.string(),
  threadId: z.string().min(1),
  externalId: z.string().optional(),
  body: z.string().optional(),
});
/**
 * Query values arrive as text, hence the coercion. A limit of 250 is rejected, not cut to 100. The
 * default date is a function, so each request gets its own time.
 */
const dueQuery = z.object({
  now: z.coerce.date().default(() => new Date()),
  limit: z.coerce.number().int().min(1).max(100).default(10),
});
const failureBody = z.object({ failureMessage: z.string() });

/** The watches on sent cards, and the session wakes that they turn into. */
export function registerReplyRoutes(app: Hono, storage: CardStorage): void {
  const queriedWorkspace = (c: Context) => requireWorkspace(storage.db, c.req.query('workspaceId') ?? '').id;

  function settle(c: Context, failureMessage: string | null): Response {
    // Also a 404 for a watch that is still armed, was canceled or belongs to another workspace.
    if (!settleSessionWake(storage, queriedWorkspace(c), c.req.param('id') ?? '', failureMessage))
      throw notFound('The session wake');
    return answerData(c, {});
  }

  app.get('/api/v1/action-cards/awaited-replies', (c) =>
    answerData(c, { watchers: listReplyWatchers(storage, queriedWorkspace(c)) }),
  );

  // This backend reads nobody's inbox, so a reply is known only when something that does reports it here.
  app.post('/api/v1/action-cards/replies', async (c) => {
    const reply = await readJson(c, replyBody);
    const workspaceId = requireWorkspace(storage.db, reply.workspaceId).id;
    return answerData(c, { resolved: resolveReplyWatches(storage, { ...reply, workspaceId }) });
  });

  // Covers all workspaces, so each wake carries the `workspaceId` that marking it requires.
  app.get(`${WAKES}/due`, (c) => {
    const { now, limit } = dueQuery.parse(c.req.query());
    return answerData(c, listDueSessionWakes(storage, now, limit));
  });
  app.post(`${WAKES}/:id/mark-dispatched`, (c) => settle(c, null));
  app.post(`${WAKES}/:id/mark-failed`, async (c) =>
    settle(c, (await readJson(c, failureBody)).failureMessage),
  );
}
