/*
 * Lists a workspace's log entries and marks them as swept. An entry is pending while its swept_at
 * is null; a sweep stamps the time and keeps the row, so it leaves the pending list and count but
 * can still show among the recent ones.
 */
import type { Context } from 'hono';
import { z } from 'zod';
import type { Family } from '../family';
import { answerData, readJson } from '../http/json';
import { requireWorkspace } from '../workspaces/workspace-store';

const BASE = '/api/v1/workspaces/:workspaceId/mobile-log';
/**
 * Ends in an open WHERE clause, so callers append further conditions with AND. The workspace id
 * must be the first value bound.
 */
const ENTRIES =
  'SELECT id, kind, entry, created_at AS createdAt FROM mobile_log_entries WHERE workspace_id = ?';
const HOUR_MS = 60 * 60_000;

/**
 * Query values arrive as text, hence the coercion. A value out of range, such as limit=0 or
 * limit=101, fails the parse and is not clamped.
 */
const listQuery = z.object({
  limit: z.coerce.number().int().min(1).max(100).default(50),
  within_hours: z.coerce.number().int().min(1).max(168).default(24),
});
const sweepBody = z.object({ ids: z.array(z.string().min(1)).min(1).max(100) });

/** Notes left from a phone. Pairing one needs the hosted service, so no route here adds an entry. */
export const mobileLogFamily: Family = {
  name: 'mobile-log',
  migrations: [
    `CREATE TABLE mobile_log_entries (
       id TEXT PRIMARY KEY,
       workspace_id TEXT NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
       kind TEXT NOT NULL,
       entry TEXT NOT NULL,
       created_at TEXT NOT NULL,
       swept_at TEXT
     );`,
  ],
  routes(app, { db }) {
    const workspaceId = (c: Context) => requireWorkspace(db, c.req.param('workspaceId') ?? '').id;

    app.get(`${BASE}/pending`, (c) => {
      const { limit } = listQuery.parse(c.req.query());
      const entries = db.all(
        `${ENTRIES} AND swept_at IS NULL ORDER BY created_at, id LIMIT ?`,
        workspaceId(c),
        limit,
      );
      return answerData(c, { entries });
    });

    app.get(`${BASE}/pending/count`, (c) =>
      answerData(
        c,
        db.get(
          'SELECT COUNT(*) AS count FROM mobile_log_entries WHERE workspace_id = ? AND swept_at IS NULL',
          workspaceId(c),
        ),
      ),
    );

    app.get(`${BASE}/recent`, (c) => {
      const { limit, within_hours } = listQuery.parse(c.req.query());
      // Compared with created_at as text, which matches time order only while both are UTC strings
      // in toISOString's format. The default of 24 hours goes back 86,400,000 ms.
      const since = new Date(Date.now() - within_hours * HOUR_MS).toISOString();
      const entries = db.all(
        `${ENTRIES} AND created_at >= ? ORDER BY created_at DESC, id LIMIT ?`,
        workspaceId(c),
        since,
        limit,
      );
      return answerData(c, { entries });
    });

    app.post(`${BASE}/sweep`, async (c) => {
      const { ids } = await readJson(c, sweepBody);
      // json_each lets one bound value carry the whole id list. Ids that are unknown, already
      // swept or of another workspace match nothing, so a repeated sweep keeps the first time
      // stamp.
      const sweptCount = db.run(
        `UPDATE mobile_log_entries SET swept_at = ?
         WHERE workspace_id = ? AND swept_at IS NULL AND id IN (SELECT value FROM json_each(?))`,
        new Date().toISOString(),
        workspaceId(c),
        JSON.stringify(ids),
      );
      return answerData(c, { sweptCount });
    });
  },
};
