/*
 * These tests stage a file through the tool server and fetch it back over HTTP from a local
 * backend. The second group skips the service and asks the backend for a slot itself, so that it
 * can send a body whose length differs from the one declared.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { tempDir } from '@ostral/testkit/temp-dir';
import { connectToolServer } from '@ostral/testkit/tool-client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { FilesService } from './files-service';

test('a staged file comes back byte for byte for an hour, whatever its name', async () => {
  const backend = await startSignedInBackend();
  const { call } = await connectToolServer(new FilesService(backend.fetch).createMcpServer());
  const bytes = randomBytes(300_000);
  // As a chat keeps what the user has attached.
  const path = join(tempDir(), `${randomUUID()}_報告.pdf`);
  writeFileSync(path, bytes);

  // The UUID and its underscore are dropped, so the name on offer is 報告.pdf. The type follows from
  // the ending.
  const staged = JSON.parse((await call('stage_local_file', { local_path: path })).text);
  expect(staged).toMatchObject({
    fileName: '報告.pdf',
    mimeType: 'application/pdf',
    sizeBytes: bytes.length,
  });
  expect(bytes.equals(await (await fetch(staged.downloadUrl)).bytes())).toBe(true);
  expect((await fetch(staged.downloadUrl, { method: 'PUT', body: 'other' })).status).toBe(404);
  expect((await call('stage_local_file', { local_path: tempDir() })).text).toContain(
    'Path is not a regular file',
  );
  expect((await call('stage_local_file', { local_path: `${path}.gone` })).text).toContain(
    'stage_local_file failed: ENOENT',
  );

  // The clock moves 3,600,000 ms on, which is one hour, and the same address that has just served
  // the bytes answers 404.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000);
  onTestFinished(() => clock.mockRestore());
  expect((await fetch(staged.downloadUrl)).status).toBe(404);
});

// Two and four bytes stand on either side of the declared three: a slot takes its exact size,
// neither less nor more.
test.each(['ab', 'abcd'])('a slot for three bytes refuses %j', async (body) => {
  const backend = await startSignedInBackend();
  const offer = await backend.send('POST', '/api/v1/staged-uploads', {
    fileName: 'a',
    mimeType: 'text/plain',
    sizeBytes: 3,
  });
  const { uploadUrl, downloadUrl } = JSON.parse(await offer.text());
  expect((await fetch(uploadUrl, { method: 'PUT', body })).status).toBe(400);
  // A refused upload leaves nothing behind that could be downloaded.
  expect((await fetch(downloadUrl)).status).toBe(404);
});
