/*
 * Serves the review items of a workspace: listing them by status, adding one, and dismissing one
 * or many. Both dismiss routes share one UPDATE, which returns the rows it matched. Rows pass
 * through toReviewItem on their way out, which fills in the fields that have no column.
 */
import { randomUUID } from 'node:crypto';
import { bulkDismissalSchema, newReviewItemSchema, type ReviewItem } from '@ostral/core/tasks/review-item';
import type { Hono } from 'hono';
import { z } from 'zod';
import { notFound } from '../http/api-error';
import { answerData, readJson } from '../http/json';
import { workspacePageQuery } from '../http/list-query';
import type { Database } from '../storage/database';
import { requireWorkspace } from '../workspaces/workspace-store';

/**
 * Source and kind have no columns, and the Slack details are held as JSON text or NULL.
 */
type ReviewItemRow = Omit<ReviewItem, 'source' | 'kind' | 'slackDetails'> & { slackDetails: string | null };

const BASE = '/api/v1/review-items';
const COLUMNS = `id, workspace_id AS workspaceId, source_id AS sourceId, title, body,
  slack_details AS slackDetails, status, created_at AS createdAt`;

const listQuery = workspacePageQuery.extend({ status: z.enum(['unread', 'dismissed']).default('unread') });
/**
 * A single dismissal takes its id from the path, so its body needs only the workspace.
 */
const dismissalBody = bulkDismissalSchema.pick({ workspaceId: true });

/**
 * The source is derived: an item with Slack details is from 'slack', any other from 'agent'.
 */
function toReviewItem({ slackDetails, ...row }: ReviewItemRow): ReviewItem {
  return {
    ...row,
    source: slackDetails ? 'slack' : 'agent',
    kind: 'fyi',
    slackDetails: slackDetails ? JSON.parse(slackDetails) : null,
  };
}

export function reviewItemRoutes(app: Hono, db: Database): void {
  // The ids travel as one JSON array, so the statement stays the same for any number of them.
  // Unknown ids and those of other workspaces match nothing, and a repeated id matches its row
  // once. An item already dismissed matches again, so repeating the call gives the same result.
  function dismiss(workspaceId: string, ids: string[]): ReviewItem[] {
    const sql = `UPDATE review_items SET status = 'dismissed'
      WHERE workspace_id = ? AND id IN (SELECT value FROM json_each(?)) RETURNING ${COLUMNS}`;
    return db
      .all<ReviewItemRow>(sql, requireWorkspace(db, workspaceId).id, JSON.stringify(ids))
      .map(toReviewItem);
  }

  app.get(BASE, (c) => {
    const { workspaceId, status, limit, offset } = listQuery.parse(c.req.query());
    const rows = db.all<ReviewItemRow>(
      `SELECT ${COLUMNS} FROM review_items WHERE workspace_id = ? AND status = ? ORDER BY rowid DESC LIMIT ? OFFSET ?`,
      requireWorkspace(db, workspaceId).id,
      status,
      limit,
      offset,
    );
    return answerData(c, rows.map(toReviewItem));
  });

  app.post(BASE, async (c) => {
    const { workspaceId, sourceId, title, body, slackDetails } = await readJson(c, newReviewItemSchema);
    // RETURNING hands back the row with its default status, 'unread', without a second query.
    const [item] = db
      .all<ReviewItemRow>(
        `INSERT INTO review_items (id, workspace_id, source_id, title, body, slack_details, created_at)
         VALUES (?, ?, ?, ?, ?, ?, ?) RETURNING ${COLUMNS}`,
        randomUUID(),
        requireWorkspace(db, workspaceId).id,
        sourceId ?? null,
        title,
        body,
        slackDetails ? JSON.stringify(slackDetails) : null,
        new Date().toISOString(),
      )
      .map(toReviewItem);
    return answerData(c, item, 201);
  });

  app.post(`${BASE}/dismiss-bulk`, async (c) => {
    const { workspaceId, ids } = await readJson(c, bulkDismissalSchema);
    // Counts the matched rows: two known ids and one unknown give 2, and no ids give 0 instead of
    // an error.
    return answerData(c, { dismissedCount: dismiss(workspaceId, ids).length });
  });

  app.post(`${BASE}/:id/dismiss`, async (c) => {
    const { workspaceId } = await readJson(c, dismissalBody);
    const [item] = dismiss(workspaceId, [c.req.param('id')]);
    // With a single id, no match means that this workspace has no such item.
    if (!item) throw notFound('The review item');
    return answerData(c, item);
  });
}
