/*
 * Serves the routes that list, create, change and delete task labels, with their SQL in the
 * handlers. Labels belong to no workspace, so there is a single list, in the order of creation.
 * Changing and deleting go through requireLabel first, which turns an unknown id into a not-found
 * answer.
 */
import { randomUUID } from 'node:crypto';
import { newTaskLabelSchema, type TaskLabel, taskLabelPatchSchema } from '@ostral/core/tasks/task-label';
import type { Hono } from 'hono';
import { ApiError, notFound } from '../http/api-error';
import { answerData, readJson } from '../http/json';
import { pageQuery } from '../http/list-query';
import type { Database } from '../storage/database';

const BASE = '/api/v1/labels';
const SELECT = 'SELECT id, name, icon FROM task_labels';

export function labelRoutes(app: Hono, db: Database): void {
  function requireLabel(id: string): TaskLabel {
    const label = db.get<TaskLabel>(`${SELECT} WHERE id = ?`, id);
    if (!label) throw notFound('The label');
    return label;
  }

  app.get(BASE, (c) => {
    const { limit, offset } = pageQuery.parse(c.req.query());
    return answerData(c, db.all(`${SELECT} ORDER BY rowid LIMIT ? OFFSET ?`, limit, offset));
  });

  app.post(BASE, async (c) => {
    const { id = randomUUID(), name, icon = null } = await readJson(c, newTaskLabelSchema);
    // The client may bring its own id. If that is taken, the INSERT is ignored and run reports no
    // changed row, which becomes the 409.
    if (!db.run('INSERT OR IGNORE INTO task_labels (id, name, icon) VALUES (?, ?, ?)', id, name, icon))
      throw new ApiError(409, 'labels/id-taken', `A label with the id "${id}" already exists.`);
    return answerData(c, { id, name, icon }, 201);
  });

  app.patch(`${BASE}/:id`, async (c) => {
    const patch = await readJson(c, taskLabelPatchSchema);
    const label = { ...requireLabel(c.req.param('id')), ...patch };
    // The merged label is written whole and returned without being read again.
    db.run('UPDATE task_labels SET name = ?, icon = ? WHERE id = ?', label.name, label.icon, label.id);
    return answerData(c, label);
  });

  // The tasks that carried the label lose it with their links.
  app.delete(`${BASE}/:id`, (c) => {
    // Read before the delete, because the answer carries the removed label.
    const label = requireLabel(c.req.param('id'));
    db.run('DELETE FROM task_labels WHERE id = ?', label.id);
    return answerData(c, label);
  });
}
