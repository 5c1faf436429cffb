/*
 * Runs checks, launches and runtime reports against real child processes and loopback HTTP
 * servers, mostly through the services that `setUpLocalMcp` builds from a set of config entries.
 * The `check` helper forces a new check by default; passing `{}` lets the cache answer. Tests of
 * runtime reports spread `row(...)` into the observation, which ties it to the entry as it was at
 * that moment. A few tests call `toLaunchConfig` directly and inspect or run what it returns.
 */
import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { join } from 'node:path';
import { PLAYWRIGHT_PROFILE_PROXY } from '@ostral/core/local-mcp/server-key';
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { startHttpMcpServer } from '@ostral/testkit/mcp-servers/http-server';
import { stdioNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { needs } from '@ostral/testkit/needs';
import { tempDir } from '@ostral/testkit/temp-dir';
import { watchProcess } from '@ostral/testkit/watched-process';
import { assert, expect, test, vi } from 'vitest';
import { storeLocalMcpCredential } from '../changes/entry-edits';
import { putGlobalServers, setUpLocalMcp, succeeded, untilTestEnds } from '../local-mcp.fixture';
import { LocalMcpReconnectSessionService } from '../reconnect/reconnect-session-service';
import { toLaunchConfig } from './launch-config';

useFreshConfigFolder();

test('a placeholder is missing until the environment has it; a check is reused until forced', async () => {
  const server = await untilTestEnds(startHttpMcpServer({ token: 'from-env' }));
  // The backslashes stop the template literal from filling in the placeholders, so the entry holds
  // the literal text `${NOTES}` and `${team:-blue}`.
  const { check } = setUpLocalMcp({
    notes: {
      type: 'http',
      url: server.mcpUrl,
      headers: { Authorization: `Bearer \${NOTES}`, 'X-Team': `\${team:-blue}` },
    },
  });
  expect(await check('notes')).toMatchObject({
    status: 'needs_auth',
    diagnostic: { message: 'Missing NOTES' },
  });
  // This is the token that the server was started with, so the same entry now connects without an
  // edit.
  vi.stubEnv('NOTES', 'from-env');
  expect(await check('notes')).toMatchObject({ status: 'connected', toolCount: 5 });
  // Nothing sets `team`, so the text after `:-` is sent.
  expect(server.seenHeaders.at(-1)).toMatchObject({ 'x-team': 'blue' });
  expect(await check('notes', {})).toMatchObject({ status: 'connected', source: 'cache' });
});

test('a command line is expanded as the engine does it, and its secrets are not shown', async () => {
  const { command, args } = stdioNotesServer(undefined, 'crash', `\${NOTES_DSN}`);
  vi.stubEnv('NOTES_DSN', 'PATH');
  vi.stubEnv('NOTES_SCRIPT', args[0]);
  // `NO_NODE` is not set here and falls back to the real command, while the script path comes from
  // a variable that is. Both have to be expanded for the server to start.
  const { check } = setUpLocalMcp({
    notes: { command: `\${NO_NODE:-${command}}`, args: [`\${NOTES_SCRIPT}`] },
    broken: { command, args },
  });
  expect(await check('notes')).toMatchObject({ status: 'connected' });
  // The lookahead refuses `undefined`, which would show that the variable's value had not been
  // found.
  expect((await check('broken')).diagnostic?.detail).toMatch(/^Cannot connect with (?!undefined)./);
});

test('neither a tool call nor the report of a session loses what a server can do', async () => {
  const { check, row, statusService } = setUpLocalMcp({ notes: stdioNotesServer() });
  const { tools } = await check('notes');
  const observed = { workspaceId: 'w', ...row('notes') };
  // The tool is merely called `fail`; `isError: false` is what makes this a success.
  await statusService.recordRuntimeToolResult({ ...observed, toolName: 'fail', result: '', isError: false });
  expect(await check('notes', {})).toMatchObject({ source: 'cache', toolCount: 5, tools });
  // Sixty tools must all come back in order, since `toMatchObject` also compares the length of an
  // array. Their annotation marks them as destructive although each name begins with `get`.
  const reported = Array.from({ length: 60 }, (_, index) => ({
    name: `get_and_purge_${index}`,
    annotations: { destructiveHint: true },
  }));
  expect(
    await statusService.recordRuntimeStatus({ ...observed, status: 'connected', tools: reported }),
  ).toMatchObject({ status: { tools: reported.map(({ name }) => ({ name, classification: 'edit' })) } });
});

test("an entry from an earlier start runs today's helper scripts", async () => {
  const script = join(tempDir(), PLAYWRIGHT_PROFILE_PROXY);
  // A small replacement for the proxy: it runs whatever follows `--` and shares its own streams
  // with it, so the MCP messages pass straight through.
  writeFileSync(
    script,
    `const [command, ...args] = process.argv.slice(process.argv.indexOf('--') + 1);
    require('child_process').spawn(command, args, { stdio: 'inherit' });`,
  );
  const { command, args } = stdioNotesServer();
  const { launch } = setUpLocalMcp(
    { web: { command: '/old/app', args: [`/old/${PLAYWRIGHT_PROFILE_PROXY}`, '--', command, ...args] } },
    {
      runtime: {
        // Every key but `bunBinary` gets the script, which is enough for this entry.
        resolveRuntimePath: (key) => (key === 'bunBinary' ? process.execPath : script),
        scriptRuntimeEnv: { AS_NODE: '1' },
      },
    },
  );
  // `withoutErrorOutput` moves a command behind `/bin/sh` and into the arguments, so the runtime's
  // path is looked for there and not in `command`.
  expect(await launch('web')).toMatchObject({
    launchable: true,
    config: { args: expect.arrayContaining([process.execPath, script]), env: { AS_NODE: '1' } },
  });
});

test('the user name and password of a URL are sent as a Basic authorization', async () => {
  const server = await untilTestEnds(startHttpMcpServer());
  // Only the first `//` is replaced, which puts the user and password before the host. `%40`
  // stands for `@` and must be decoded before the Base64 step.
  const { check } = setUpLocalMcp({
    notes: { type: 'http', url: server.mcpUrl.replace('//', '//me:p%40ss@') },
  });
  expect(await check('notes')).toMatchObject({ status: 'connected' });
  // Looking at the first request shows that the header is sent without waiting for a 401.
  expect(server.seenHeaders[0]?.authorization).toBe(`Basic ${btoa('me:p@ss')}`);
});

test('long error output is not cut in the middle of a secret', async () => {
  // The output has 2007 characters before its line break: 21 of the token, a space and 1985 times
  // `x`. The pattern below admits only `x` and the ellipsis, so a leftover such as `THE-END` fails
  // the test.
  const script = `console.error(process.env.A_TOKEN, 'x'.repeat(1985))`;
  const { check } = setUpLocalMcp({
    noisy: { command: process.execPath, args: ['-e', script], env: { A_TOKEN: 'the-start-and-THE-END' } },
  });
  expect((await check('noisy')).diagnostic?.detail).toMatch(/^x+…$/);
});

test('a launched server gets its arguments and the environment of its check, and its error output goes nowhere', () => {
  needs('/bin/sh');
  vi.stubEnv('HTTPS_PROXY', 'http://proxy');
  const script = 'console.error(1); console.log(process.argv[1], process.env.HTTPS_PROXY)';
  // The last argument would be changed by a shell that read it: a command substitution, quotes and
  // a wildcard. It has to arrive exactly as written.
  const args = ['-e', script, '$(id) "a" *'];
  const launched = toLaunchConfig({ type: 'stdio', command: process.execPath, args });
  // Narrows the union, as only a stdio config has a command, arguments and an environment.
  assert(launched.type === 'stdio');
  // `spawnSync` replaces the whole environment with the given `env`, so the proxy setting can
  // reach the child only through the launch config.
  expect(spawnSync(launched.command, launched.args, { encoding: 'utf8', env: launched.env })).toMatchObject({
    stdout: `${args[2]} http://proxy\n`,
    stderr: '',
  });
});

test.runIf(process.platform === 'win32')(
  'a batch file is launched by name, and a program by its path',
  () => {
    // Windows ignores case in variable names, so `Path` here and `PATH` in the result are one
    // variable. The folder of the batch file comes before the existing `C:\Git`, so that its bare
    // name is found there first.
    const launch = (command: string) => toLaunchConfig({ type: 'stdio', command, env: { Path: 'C:\\Git' } });
    expect(launch('C:\\My Tools\\notes.cmd')).toMatchObject({
      command: 'notes.cmd',
      env: { PATH: 'C:\\My Tools;C:\\Git' },
    });
    expect(launch('C:\\My Tools\\notes.exe')).toMatchObject({ command: 'C:\\My Tools\\notes.exe' });
  },
);

/**
 * Sends 2,097,152 characters of a single event with no line break, and never ends the response, so
 * a reader that waits for the event to finish would go on buffering.
 */
const flood: RequestListener = (_, response) => {
  response.writeHead(200, { 'content-type': 'text/event-stream' }).write(`data: ${'x'.repeat(2 ** 21)}`);
};

// In the refusal case each path other than `/mcp` answers 404, so a search for OAuth metadata on
// this server finds nothing.
test.each<[string, RequestListener, string, string]>([
  ['an outage', (_, response) => response.writeHead(503).end(), 'unavailable', 'http_5xx'],
  [
    'a refusal without OAuth',
    (request, response) => response.writeHead(request.url === '/mcp' ? 401 : 404).end(),
    'needs_auth',
    'auth_required',
  ],
  ['an endless answer', flood, 'unavailable', 'response_too_large'],
  ['a dropped connection', (request) => request.socket.destroy(), 'unavailable', 'network'],
])('%s', async (_, listener, status, reason) => {
  const { url } = await untilTestEnds(startLoopbackServer(listener));
  const { check } = setUpLocalMcp({ remote: { type: 'http', url: `${url}/mcp` } });
  expect(await check('remote')).toMatchObject({ status, diagnostic: { reason } });
});

test('a server that hangs behind its launcher times out and leaves no process', async () => {
  const server = await watchProcess();
  // The server is a grandchild of the check. Stopping just the process that the check started
  // could leave it running.
  const launcher = `child_process.spawn(process.execPath, ${JSON.stringify(['-e', server.script])})`;
  const { check } = setUpLocalMcp({ hung: { command: process.execPath, args: ['-e', launcher] } });
  // The loop goes on until a check has seen the server start; otherwise there might be no process
  // whose end could be awaited.
  let hasStarted = false;
  void server.started.then(() => {
    hasStarted = true;
  });
  // On a busy machine the first checks may end before the server has started.
  for (let timeoutMs = 1000; !hasStarted; timeoutMs *= 2)
    expect(await check('hung', { force: true, timeoutMs })).toMatchObject({
      status: 'start_failed',
      diagnostic: { reason: 'timeout' },
    });
  // Were the process left alive, this wait would not finish and the test would run into its time
  // limit.
  await server.ended;
});

test('a failed start says why, and neither its status nor the reconnect prompt holds the stored secret', async () => {
  const services = setUpLocalMcp({
    db: stdioNotesServer({ DATABASE_URL: '$DB' }, 'crash', 'DATABASE_URL'),
    gone: { command: 'no-such-command' },
  });
  const { address, row, check } = services;
  expect((await check('gone')).diagnostic).toMatchObject({
    reason: 'missing_dependency',
    detail: expect.stringMatching(/^Searched: ./),
  });

  // The secret contains the literal text `${PA}`, which covers a stored value that looks like a
  // placeholder.
  const value = `pg://me:\${PA}ss@db`;
  succeeded(
    await storeLocalMcpCredential(
      { ...address('db'), ...row('db'), slot: 'env.DATABASE_URL', value },
      services,
    ),
  );
  const status = await check('db');
  expect(status).toMatchObject({
    status: 'start_failed',
    diagnostic: { detail: 'Cannot connect with [redacted]' },
  });

  const sendMessage = vi.fn();
  const reconnect = new LocalMcpReconnectSessionService({
    createSession: async () => ({ id: 's' }),
    sendMessage,
  });
  // The status belongs to `db` and the row to `gone`, so the request is refused.
  expect(
    await reconnect.createReconnectSession({ workspaceId: 'w', server: row('gone'), status }),
  ).toMatchObject({ error: 'status_mismatch' });
  succeeded(await reconnect.createReconnectSession({ workspaceId: 'w', server: row('db'), status }));
  // Exactly one call also proves that the refused request above sent no message.
  expect(sendMessage).toHaveBeenCalledExactlyOnceWith(
    's',
    expect.stringContaining('Detail: Cannot connect with [redacted]'),
  );
  // Searches the whole prompt, as the secret could appear outside the detail line.
  expect(sendMessage.mock.calls[0]?.[1]).not.toContain(value);
});

// The first two texts contain `auth` and `token` without being about sign-in, so matching on such
// fragments would misjudge them.
test.each([
  ['author not found', 'degraded'],
  ['Too many tokens in the input', 'degraded'],
  ['The access token has expired', 'needs_auth'],
  ['401 Unauthorized', 'needs_auth'],
  ['MCP server "notes" rejected the Authorization header in its config', 'needs_auth'],
  ['Connection closed', 'start_failed'],
])('the tool error %j means %s, unless the entry has changed since', async (result, status) => {
  // No check runs in this test, so the command `notes` need not exist.
  const { statusService, row } = setUpLocalMcp({ notes: { command: 'notes' } });
  const observed = { workspaceId: 'w', ...row('notes'), result, isError: true };
  expect(await statusService.recordRuntimeToolResult(observed)).toMatchObject({ status: { status } });
  // `observed` still carries the fingerprint of the earlier entry, which no longer matches after
  // this edit.
  putGlobalServers({ notes: { command: 'other' } });
  expect(await statusService.recordRuntimeToolResult(observed)).toMatchObject({ error: 'stale_target' });
});
