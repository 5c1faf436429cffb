/*
 * Runs whole submissions against a signed-in fixture account and its backend, replacing chosen
 * replies to see what is retried, resumed or started over. setUp records the last path segment of
 * each request in steps, so a test can assert the order of requests as well as the result.
 * Submissions from one setUp share a session folder, and with it the pending record that lets a
 * second submit resume the first.
 */
import { existsSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { userEntry } from '@ostral/shared/sessions/entries.fixture';
import { writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { tempDir } from '@ostral/testkit/temp-dir';
import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { startSignedInAccount } from '../auth/account.fixture';
import type { BackendFetch } from '../backend/backend-fetch';
import { writeEngineTranscript } from '../sessions/store/store.fixture';
import { BugReportSubmission } from './bug-report-submission';
import { BUG_REPORT_PENDING_FILENAME } from './pending-upload';

/** The real backend, except for the requests that `interfere` answers. */
async function setUp(interfere: (path: string) => Response | undefined) {
  const account = await startSignedInAccount();
  const sessionDir = tempDir();
  writeFiles(sessionDir, { 'data/table.csv': 'a,b', '.hidden': 'x' });
  // The link points at this test file; the first test's list of archive names shows that links are
  // left out while hidden files are kept.
  symlinkSync(import.meta.filename, join(sessionDir, 'link'));
  const steps: string[] = [];
  const backendFetch: BackendFetch = async (path, init) => {
    // Recorded before interfere is asked, so replaced requests count as steps too.
    steps.push(path.slice(path.lastIndexOf('/') + 1));
    return interfere(path) ?? account.backendFetch(path, init);
  };
  const submit = (sdkSessionId?: string) =>
    new BugReportSubmission(
      { backendFetch, backendUrl: account.backend.url },
      { sessionId: 's', description: 'It broke', sessionDir, sdkSessionId },
    ).run();
  return { submit, steps, sessionDir, reportsDir: join(account.backend.context.dataDir, 'bug-reports') };
}

test('a report that was refused at the end resumes without uploading again, and its archive opens', async () => {
  // pop empties the list after one reply, so the second finalize reaches the real backend.
  const refusals = [Response.json({ error: { message: 'Not now' } }, { status: 400 })];
  const { submit, steps, sessionDir, reportsDir } = await setUp((path) =>
    path.endsWith('finalize') ? refusals.pop() : undefined,
  );
  const sdkSessionId = writeEngineTranscript(sessionDir, [userEntry('u', 'Hello')]);

  expect(await submit(sdkSessionId)).toMatchObject({
    ok: false,
    error: { message: 'Not now', recovery: { kind: 'retry' } },
  });
  const response = await submit(sdkSessionId);
  if (!response.ok) throw new Error(response.error.message);

  expect(response.data).toMatchObject({ sessionArchiveState: 'uploaded', sdkTranscriptState: 'uploaded' });
  // Neither upload occurs twice, because the pending record already marks both as uploaded when
  // the second submit reads it.
  expect(steps).toEqual(['bug-reports', 'sessionArchive', 'sdkTranscript', 'finalize', 'finalize']);
  const stored = (name: string) => readFileSync(join(reportsDir, response.data.reportId, name));
  expect(Object.keys(unzipSync(stored('session.zip'))).sort()).toEqual(['.hidden', 'data/table.csv']);
  expect(String(stored('transcript.jsonl'))).toContain('Hello');
  expect(existsSync(join(sessionDir, BUG_REPORT_PENDING_FILENAME))).toBe(false);
});

test('a busy backend is asked again, a refusal is not, and the report goes through without its artifacts', async () => {
  // Taken from the end: the first upload attempt gets 503 and is repeated, the second gets 403 and
  // ends the retries.
  const statuses = [403, 503];
  const { submit, steps } = await setUp((path) =>
    path.endsWith('sessionArchive') ? new Response('no', { status: statuses.pop() }) : undefined,
  );
  expect(await submit()).toMatchObject({
    ok: true,
    data: { sessionArchiveState: 'failed', sdkTranscriptState: 'missing' },
  });
  expect(steps).toEqual(['bug-reports', 'sessionArchive', 'sessionArchive', 'finalize']);
});

test('a report that the backend has lost is sent anew at the next try', async () => {
  const lost = [new Response(null, { status: 404 })];
  const { submit, steps } = await setUp((path) => (path.endsWith('finalize') ? lost.pop() : undefined));
  // The second submit starts only after the first has met the 404 and deleted the pending record,
  // hence the two prepare requests below.
  expect([(await submit()).ok, (await submit()).ok]).toEqual([false, true]);
  expect(steps.filter((step) => step === 'bug-reports')).toHaveLength(2);
});
