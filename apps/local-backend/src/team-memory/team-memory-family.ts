/*
 * Stores the team memories of the owner's organisation and serves them over HTTP. Putting and
 * deleting both go through storeVersion, which replaces the row of that slug under a new time.
 */
import { z } from 'zod';
import type { Family } from '../family';
import { notFound } from '../http/api-error';
import { answerData, readJson } from '../http/json';
import { findMemory, listMemories, storeVersion } from './team-memory-store';

/**
 * A description or type left out becomes null, so a PUT replaces the whole memory rather than
 * patching it.
 */
const memoryBody = z.object({
  name: z.string().min(1).max(256),
  description: z.string().nullable().default(null),
  type: z.string().nullable().default(null),
  content: z.string(),
});

export const teamMemoryFamily: Family = {
  name: 'team-memory',
  migrations: [
    `CREATE TABLE team_memories (
       slug TEXT PRIMARY KEY,
       name TEXT NOT NULL,
       description TEXT,
       type TEXT,
       content TEXT,
       created_at TEXT NOT NULL UNIQUE
     );`,
  ],
  routes(app, { db, accounts }) {
    // Any other organisation is answered as not found, before its memories are read or written.
    function requireOwnOrg(orgId: string): void {
      if (orgId !== accounts.owner().orgId) throw notFound('The organisation');
    }

    app.get('/api/v1/orgs/:orgId/memories', (c) => {
      requireOwnOrg(c.req.param('orgId'));
      return answerData(c, listMemories(db, c.req.query('since')));
    });

    app.put('/api/v1/orgs/:orgId/memories/:slug', async (c) => {
      requireOwnOrg(c.req.param('orgId'));
      return answerData(
        c,
        storeVersion(db, { slug: c.req.param('slug'), ...(await readJson(c, memoryBody)) }),
      );
    });

    app.delete('/api/v1/orgs/:orgId/memories/:slug', (c) => {
      requireOwnOrg(c.req.param('orgId'));
      const memory = findMemory(db, c.req.param('slug'));
      if (!memory) throw notFound('The team memory');
      // A deletion is stored as a version without content, so listings with `since` can report it.
      // A second delete answers not found.
      return answerData(c, storeVersion(db, { ...memory, content: null }));
    });
  },
};
