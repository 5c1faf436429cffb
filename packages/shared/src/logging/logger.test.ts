/*
 * Runs the real logger against temporary folders and reads back what reached the disk. The logger
 * keeps its state in the module, so each test calls initializeLogging first to replace what the
 * previous one set.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { tempDir } from '@ostral/testkit/temp-dir';
import { beforeEach, expect, test, vi } from 'vitest';
import { getLogFilePath, initializeLogging, rootLog, sessionLog } from './logger';

// The `void` matters: Vitest would take a returned function, which a spy is, for a cleanup hook.
beforeEach(
  () =>
    void vi
      .spyOn(console, 'info')
      .mockClear()
      .mockImplementation(() => undefined),
);

test('writes one JSON object per line, whatever it is given', () => {
  initializeLogging({ isPackaged: true, logDir: tempDir(), argv: ['--debug'] });
  // JSON.stringify throws on both a BigInt and a cycle.
  const cyclic: Record<string, unknown> = { big: 1n };
  cyclic.self = cyclic;
  sessionLog.info('two\nlines', cyclic);
  rootLog.info(new TypeError('bad'));
  const lines = readFileSync(getLogFilePath()!, 'utf8').trimEnd().split('\n');
  expect(lines.map((line) => JSON.parse(line))).toMatchObject([
    { level: 'info', scope: 'session', message: ['two\nlines', { big: '1', self: '[Circular]' }] },
    { message: [{ name: 'TypeError', message: 'bad' }] },
  ]);
});

test('the file never passes its cap', () => {
  initializeLogging({ isPackaged: false, logDir: tempDir() });
  // The second message would make 6 MiB, so the first is set aside; the third is over the cap
  // alone and shrinks to a short notice.
  for (const mib of [3, 3, 6]) {
    rootLog.info('x'.repeat(mib * 1024 ** 2));
    expect(statSync(getLogFilePath()!).size).toBeLessThanOrEqual(5 * 1024 ** 2);
  }
});

test('a terminal that goes away does not end the application', () => {
  initializeLogging({ isPackaged: false, logDir: tempDir() });
  // Emitting "error" throws when no listener is attached, which would fail the test.
  for (const stream of [process.stdout, process.stderr]) stream.emit('error', new Error('write EPIPE'));
});

test('a packaged build is silent', () => {
  const logDir = tempDir();
  // OSTRAL_DEBUG does not count as a request for debug mode here.
  initializeLogging({ isPackaged: true, logDir, argv: [], env: { OSTRAL_DEBUG: '1' } });
  sessionLog.info('hello');
  expect([getLogFilePath(), readdirSync(logDir)]).toEqual([undefined, []]);
  expect(console.info).not.toHaveBeenCalled();
});
