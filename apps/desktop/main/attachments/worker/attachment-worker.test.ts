import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { runInAttachmentWorker } from './attachment-worker';

/**
 * The minus must be written before the message, because the message makes the caller terminate the
 * thread and pass its turn on.
 */
const NOTES_WHEN_IT_WORKS = `
  const { appendFileSync } = require('node:fs');
  const { parentPort, workerData } = require('node:worker_threads');
  appendFileSync(workerData.name, '+');
  setTimeout(() => {
    appendFileSync(workerData.name, '-');
    parentPort.postMessage(new Uint8Array());
  }, 50);
`;

test('of thirty photos that are attached together, a few are worked on at a time, and all in the end', async () => {
  const resources = tempDir();
  writeFiles(resources, { 'scripts/attachment-worker.js': NOTES_WHEN_IT_WORKS });
  const { app } = createMemoryHost();
  const name = join(resources, 'log');
  await Promise.all(
    Array.from({ length: 30 }, () =>
      runInAttachmentWorker({ ...app, paths: { ...app.paths, resources } }, 'heicToJpeg', {
        bytes: new Uint8Array(),
        name,
      }),
    ),
  );
  const log = readFileSync(name, 'utf8');
  expect(log.match(/\+/g)).toHaveLength(30);
  let atWork = 0;
  // A running total: "++-+" gives 1, 2, 1, 2, and its maximum is the most threads at work
  // together.
  const counts = [...log].map((sign) => (atWork += sign === '+' ? 1 : -1));
  expect(Math.max(...counts)).toBeLessThan(5);
});
