/*
 * Requests pages from a server over a temporary build folder and checks only the status of each
 * answer.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { PageServer } from './page-server';

test.each([
  ['/index.html?focused=true', 200],
  ['/missing.js', 404],
  ['/..%2Fmain.js', 404],
  ['/%2E%2E/main.js', 404],
  ['/thumbnail/%2Fa.png', 404],
])('answers %s with %i', async (path, status) => {
  const build = tempDir();
  mkdirSync(join(build, 'pages'));
  // `main.js` exists beside `pages`, so `/..%2Fmain.js` gets its 404 from the check on the root
  // folder, not from a missing file.
  for (const file of ['pages/index.html', 'main.js']) writeFileSync(join(build, file), 'content');
  const server = new PageServer({
    paths: { application: build, build, resources: build },
    reportFailure() {},
  });

  expect((await server.respond(new Request(`https://pages.invalid${path}`))).status).toBe(status);
});
