/*
 * Serves the workspaces over HTTP and creates the table that holds them. Listing, lookup and
 * insertion go through the workspace store, while renaming and deleting run their own statements
 * here. Both of these look the workspace up first, so an unknown id ends in a 404 before anything
 * is written.
 */
import { z } from 'zod';
import type { Family } from '../family';
import { ApiError } from '../http/api-error';
import { readJson } from '../http/json';
import { createWorkspace, listWorkspaces, requireWorkspace } from './workspace-store';

/**
 * Trimming comes before the length checks, so a name of spaces alone is refused and outer spaces
 * do not count towards the 255.
 */
const nameBody = z.object({ name: z.string().trim().min(1).max(255) });

export const workspacesFamily: Family = {
  name: 'workspaces',
  migrations: ['CREATE TABLE workspaces (id TEXT PRIMARY KEY, name TEXT NOT NULL, org_id TEXT NOT NULL)'],
  routes(app, { db, accounts }) {
    app.get('/api/v1/workspaces', (c) => c.json(listWorkspaces(db)));

    app.post('/api/v1/workspaces', async (c) => {
      const { name } = await readJson(c, nameBody);
      return c.json(createWorkspace(db, accounts.owner().orgId, name), 201);
    });

    app.patch('/api/v1/workspaces/:id', async (c) => {
      const { name } = await readJson(c, nameBody);
      const workspace = requireWorkspace(db, c.req.param('id'));
      // Uses the row's own id, since the one in the URL may carry a "ws_" prefix that the row
      // lacks.
      db.run('UPDATE workspaces SET name = ? WHERE id = ?', name, workspace.id);
      return c.json({ ...workspace, name });
    });

    app.delete('/api/v1/workspaces/:id', (c) => {
      const workspace = requireWorkspace(db, c.req.param('id'));
      // The count is taken before the delete, so one workspace is always left after this handler.
      if (listWorkspaces(db).length === 1)
        throw new ApiError(409, 'last_workspace', 'The last workspace cannot be deleted.');
      db.run('DELETE FROM workspaces WHERE id = ?', workspace.id);
      return c.json(workspace);
    });
  },
};
