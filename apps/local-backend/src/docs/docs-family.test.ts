/*
 * Tests the documentation search at two levels. One test goes over HTTP with a real MCP client and
 * a small folder made for it, to check the route, the tool and the form of the answer. The other
 * calls the index directly on the application's own documentation, to check that everyday
 * questions lead to the right section.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test } from 'vitest';
import { startLocalBackend } from '../server';
import { indexDocs } from './docs-index';

test('an MCP client finds the matching section of the documentation', async () => {
  const resourcesDir = tempDir();
  mkdirSync(join(resourcesDir, 'docs'));
  // Only the second section has the word searched for, so the answer shows whether sections are
  // found one by one.
  writeFileSync(
    join(resourcesDir, 'docs/themes.md'),
    '# Themes\n\n## Colours\nUse hex.\n\n## Fonts\nPick a typeface.',
  );
  // Port 0 lets the system pick a free port, which is why the client below takes the address from
  // `backend.url`.
  const backend = await startLocalBackend({
    dataDir: tempDir(),
    resourcesDir,
    port: 0,
    appReturnPort: 0,
    env: {},
  });
  // Registered right after the start, so the backend also stops when an assertion fails.
  onTestFinished(() => backend.stop());
  const client = new Client({ name: 'test', version: '1' });
  // The client sends no credentials, as the documentation is served on a public route.
  await client.connect(new StreamableHTTPClientTransport(new URL('/docs/mcp', backend.url)));

  const { content } = await client.callTool({ name: 'SearchTarnovel', arguments: { query: 'typeface' } });
  // The exact match also proves that neither the page title nor the section on colours comes
  // along.
  expect(content).toEqual([{ type: 'text', text: 'Source: themes.md\n\n## Fonts\nPick a typeface.' }]);
  await client.close();
});

test('finds the answers to what users ask, and says when there is none', () => {
  // This is the real documentation, so renaming a heading there can fail this test.
  const search = indexDocs(fileURLToPath(new URL('../../../../resources/docs', import.meta.url)));
  // Each pattern is held against the heading of the first hit, so the right section must rank
  // first, not merely appear. The last question should find nothing, which the loop below turns
  // into the word `nothing`.
  const answers = {
    'What can Ostral do?': /^What Ostral can do/,
    'what features are there': /^What Ostral can do/,
    'how do I change my API key': /^API key/,
    'where are my chats stored': /^Where data is stored/,
    'where is my data': /^Where data is stored/,
    'stop the heartbeat': /^Heartbeat/,
    'connect gmail': /^Connect an app/,
    'switch to dark mode': /^Keyboard shortcuts, dark mode/,
    'how do I report a bug': /^Help, bug reports/,
    'how do I find an old chat': /^Search for an old chat/,
    'remove the Sent via Ostral signature from my mails': /^"Sent via Ostral"/,
    'a new workspace for another client': /^Workspaces/,
    'turn off notifications': /^Notifications/,
    'where are the files the agent made': /^Where the agent's files are/,
    'sign in to a website': /^The agent's browser/,
    'make a phone call': /^Phone calls/,
    'stop sharing a chat': /^Share a chat/,
    'does it work on Sundays with my cat': /^nothing$/,
  };
  for (const [question, heading] of Object.entries(answers))
    expect(search(question)[0]?.heading ?? 'nothing', question).toMatch(heading);
});
