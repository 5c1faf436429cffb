/*
 * Exercises the MCP client and both validators against real test servers, one started over stdio
 * and one over HTTP, and the schema walk on a literal. Environment stubs stand for what the
 * application would have set, and each started server or client that outlives its call is closed
 * when its test finishes.
 */
import { startHttpMcpServer } from '@ostral/testkit/mcp-servers/http-server';
import { stdioNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { putConfig, useFreshConfigFolder } from '../config/config-folder.fixture';
import { QuelmMcpClient } from './client';
import { extractHttpStatus } from './error-chain';
import { findInvalidProperties } from './invalid-properties';
import { validateMcpConnection } from './validate-hosted';
import { validateStdioMcpConnection } from './validate-stdio';

useFreshConfigFolder();

test("a stdio server gets its own secrets and none of the application's", async () => {
  vi.stubEnv('OTHER_API_KEY', 'abc');
  vi.stubEnv('ORDINARY', 'abc');
  const client = new QuelmMcpClient({ transport: 'stdio', ...stdioNotesServer({ OWN_SECRET: 'abc' }) });
  onTestFinished(() => client.close());
  // The server reports the length it sees for a variable, so 0 shows that the key was filtered
  // out, while the ordinary variable and the server's own entry arrive with all 3 characters.
  for (const [name, length] of Object.entries({ OTHER_API_KEY: 0, ORDINARY: 3, OWN_SECRET: 3 }))
    expect((await client.callTool('check_env', { name })).content).toMatchObject([
      { text: `${name} has ${length} characters` },
    ]);
});

test('a hosted server is validated through the engine, and a refusal keeps its status', async () => {
  putConfig();
  const server = await startHttpMcpServer({ token: 'good' });
  onTestFinished(() => server.close());
  vi.stubEnv('ANTHROPIC_BASE_URL', server.url);
  expect(
    await validateMcpConnection({ mcpUrl: `${server.url}/`, mcpAccessToken: 'good', claudeApiKey: 'unused' }),
  ).toMatchObject({
    success: true,
    serverInfo: { name: 'notes' },
    tools: expect.arrayContaining(['list_notes']),
  });
  // No token is sent here. The rejection is passed straight to `extractHttpStatus`, so the promise
  // resolves to the status; had the listing succeeded, its array would fail the comparison with
  // 401.
  expect(
    await new QuelmMcpClient({ transport: 'http', url: server.mcpUrl }).listTools().catch(extractHttpStatus),
  ).toBe(401);
});

// The third server crashes while printing its secret, which must come back redacted. The fourth
// stays alive without ever answering, so its 50 ms timeout has to end it.
test.each([
  [stdioNotesServer(), { success: true }],
  [{ command: 'no-such-command' }, { error: expect.stringContaining('Command not found') }],
  [
    stdioNotesServer({ DB_TOKEN: 'abc' }, 'crash', 'DB_TOKEN'),
    { error: 'Process error: Cannot connect with [redacted]' },
  ],
  [
    { command: process.execPath, args: ['-e', 'setInterval(() => {}, 60000)'], timeout: 50 },
    { error: expect.stringContaining('startup timeout') },
  ],
])('validates a local server (%#)', async (config, expected) => {
  expect(await validateStdioMcpConnection(config)).toMatchObject(expected);
});

test('finds property names that the provider would refuse, at any depth', () => {
  const bad = { properties: { 'a b': {} } };
  const paths = findInvalidProperties({
    properties: { rows: { items: bad } },
    oneOf: [{}, bad],
    $defs: { row: bad },
  });
  // The order follows the walk: `properties` first, then the `oneOf` options, then `$defs`.
  expect(paths.map(({ path }) => path)).toEqual(['rows[].a b', '<oneOf[1]>.a b', '<$defs.row>.a b']);
});
