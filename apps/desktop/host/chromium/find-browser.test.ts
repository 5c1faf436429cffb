/*
 * Builds a search path from one temporary folder and fills it with things that only look like
 * browsers, to check which of them the search passes over. The entries are shell scripts and
 * links, hence Linux only.
 */
import { chmodSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { findBrowser } from './find-browser';

test.skipIf(process.platform !== 'linux')('a folder shows no windows, and a snap only where named', () => {
  const PATH = tempDir();
  const install = (name: string, script: string) => {
    writeFileSync(join(PATH, name), `#!/bin/sh\n${script}`);
    chmodSync(join(PATH, name), 0o755);
  };
  // A folder usually has the execute permission too, so that permission alone does not make a
  // browser.
  mkdirSync(join(PATH, 'google-chrome'));
  install('snap', '');
  symlinkSync(join(PATH, 'snap'), join(PATH, 'chromium'));
  // A script that hands over to a snap is refused like the snap itself.
  install('chromium-browser', 'exec /snap/bin/chromium "$@"');
  expect(() => findBrowser({ PATH })).toThrow('Install Google Chrome, or set OSTRAL_BROWSER');
  // Naming the browser skips the check that refuses snaps.
  expect(findBrowser({ PATH, OSTRAL_BROWSER: 'chromium' })).toBe(join(PATH, 'chromium'));
  install('microsoft-edge', 'exec /opt/edge "$@"');
  expect(findBrowser({ PATH })).toBe(join(PATH, 'microsoft-edge'));
});
