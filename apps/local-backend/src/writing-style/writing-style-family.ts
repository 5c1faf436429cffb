/*
 * Stores one writing style for each workspace and platform, and lists the styles of a workspace.
 * Both routes resolve the workspace first, so styles are filed and found under its stored id
 * whichever form the caller sends. Seeding inserts only where nothing is stored yet and tells the
 * caller whether it did.
 */
import { STYLE_PLATFORMS } from '@ostral/action-cards-core/manifest';
import { STYLE_PROFILE_MAX_CHARS } from '@ostral/action-cards-core/style-profile';
import { z } from 'zod';
import type { Family } from '../family';
import { answerData, readJson } from '../http/json';
import { requireWorkspace } from '../workspaces/workspace-store';

const seedBody = z.object({
  workspaceId: z.string(),
  platform: z.enum(STYLE_PLATFORMS),
  body: z.string().min(1).max(STYLE_PROFILE_MAX_CHARS),
});

/**
 * The primary key is what makes a second seed for the same workspace and platform a conflict,
 * which INSERT OR IGNORE then skips. Without it, each start would add another row.
 */
export const writingStyleFamily: Family = {
  name: 'writing-style',
  migrations: [
    `CREATE TABLE writing_styles (
       workspace_id TEXT NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
       platform TEXT NOT NULL,
       body TEXT NOT NULL,
       PRIMARY KEY (workspace_id, platform)
     );`,
  ],
  routes(app, { db }) {
    // The app seeds at every start, so a seed never replaces a stored style.
    app.post('/api/v1/writing-style/seed', async (c) => {
      const { workspaceId, platform, body } = await readJson(c, seedBody);
      // The count of inserted rows is 1 for a new style and 0 when one was there, and the answer's
      // seeded flag follows from it.
      const added = db.run(
        'INSERT OR IGNORE INTO writing_styles (workspace_id, platform, body) VALUES (?, ?, ?)',
        requireWorkspace(db, workspaceId).id,
        platform,
        body,
      );
      return answerData(c, { seeded: added > 0 });
    });

    app.get('/api/v1/writing-style/all', (c) => {
      // A request without a workspaceId goes through the same lookup and is answered like one for
      // an unknown workspace.
      const styles = db.all(
        'SELECT platform, body AS writingStyle FROM writing_styles WHERE workspace_id = ? ORDER BY platform',
        requireWorkspace(db, c.req.query('workspaceId') ?? '').id,
      );
      return answerData(c, { styles });
    });
  },
};
