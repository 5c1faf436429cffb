/*
 * Takes in a bug report in steps: a POST adds the row and writes `report.json`, PUTs add the
 * artifacts, and finalize replaces `report.json` with a body that also says how each artifact
 * fared. File writes all go through `store`, which looks the id up in `bug_reports` first, so the
 * row has to exist before the first file.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { atomicWriteFile } from '@ostral/shared/files/atomic-write';
import { z } from 'zod';
import type { Family } from '../family';
import { notFound } from '../http/api-error';
import { readJson } from '../http/json';

/**
 * Maps the artifact name in an upload URL to the file name on disk: a PUT to `sdkTranscript` lands
 * in `transcript.jsonl`. The name in the URL thus picks a file but never becomes part of the path.
 */
const ARTIFACT_FILES = { sessionArchive: 'session.zip', sdkTranscript: 'transcript.jsonl' };

/**
 * Must list the keys of `ARTIFACT_FILES`, because a name that parses here is used to index it.
 */
const artifactName = z.enum(['sessionArchive', 'sdkTranscript']);
const report = z.object({
  sessionId: z.string().min(1),
  description: z.string().min(1),
  metadata: z.record(z.string(), z.unknown()),
});
/**
 * A record keyed by an enum is exhaustive, so a body that leaves out one of the two artifacts is
 * refused.
 */
const finalReport = report.extend({
  artifacts: z.record(artifactName, z.enum(['missing', 'uploaded', 'failed'])),
});

/** A report goes nowhere: it becomes a folder under "bug-reports" that the user can pass on. */
export const bugReportsFamily: Family = {
  name: 'bug-reports',
  migrations: [
    `CREATE TABLE bug_reports (
       id TEXT PRIMARY KEY,
       session_id TEXT NOT NULL,
       created_at TEXT NOT NULL,
       finalized_at TEXT
     );`,
  ],
  routes(app, { db, dataDir }) {
    async function store(reportId: string, name: string, content: string | Uint8Array): Promise<void> {
      // Only an id that this backend made becomes part of a path.
      if (!db.get('SELECT id FROM bug_reports WHERE id = ?', reportId)) throw notFound('The bug report');
      await atomicWriteFile(join(dataDir, 'bug-reports', reportId, name), content, { createParents: true });
    }

    const storeReport = (reportId: string, body: object) =>
      store(reportId, 'report.json', `${JSON.stringify(body, null, 2)}\n`);

    app.on('POST', ['/api/v1/bug-reports', '/api/v1/dev/bug-reports'], async (c) => {
      const body = await readJson(c, report);
      const reportId = randomUUID();
      // Inserted before the file is written, since `store` refuses an id without a row. If the
      // write then fails, the row stays behind.
      db.run(
        'INSERT INTO bug_reports (id, session_id, created_at) VALUES (?, ?, ?)',
        reportId,
        body.sessionId,
        new Date().toISOString(),
      );
      await storeReport(reportId, body);
      // Both slots point to the `/dev/` path, whichever of the two paths took the report, because
      // the PUT route exists only there.
      const slot = (name: string) => ({ uploadUrl: `/api/v1/dev/bug-reports/${reportId}/artifacts/${name}` });
      return c.json(
        { reportId, sessionArchive: slot('sessionArchive'), sdkTranscript: slot('sdkTranscript') },
        201,
      );
    });

    app.put('/api/v1/dev/bug-reports/:id/artifacts/:name', async (c) => {
      // An unknown name throws here, before the upload is read into memory.
      const file = ARTIFACT_FILES[artifactName.parse(c.req.param('name'))];
      await store(c.req.param('id'), file, new Uint8Array(await c.req.arrayBuffer()));
      return c.body(null, 204);
    });

    app.post('/api/v1/bug-reports/:id/finalize', async (c) => {
      const reportId = c.req.param('id');
      // An unknown id throws in `store`, so `finalized_at` is set only once the final report is on
      // disk. Finalizing again overwrites both.
      await storeReport(reportId, await readJson(c, finalReport));
      db.run('UPDATE bug_reports SET finalized_at = ? WHERE id = ?', new Date().toISOString(), reportId);
      return c.json({ reportId });
    });
  },
};
