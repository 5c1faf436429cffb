/*
 * Runs whole sessions against scripted model connections, with a local backend or MCP server where
 * a case needs one, and judges them by what crosses the edges. Replies are queued with the model
 * first, a turn then sends a message and yields its events, and the requests that the model
 * recorded show what the engine really sent. Because queued replies are used up in order,
 * scripting has to come before the turn that needs it. Some cases go on with the same session,
 * data folder or transcript, to show what lasts beyond one turn.
 */
import { getSessionInfo, getSessionMessages } from '@anthropic-ai/claude-agent-sdk';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { ofType } from '@ostral/shared/agent/agent.fixture';
import { ensureOstralSdkProcessEnv } from '@ostral/shared/agent/launch/sdk-config';
import { putConfig, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { sessionLog } from '@ostral/shared/logging/logger';
import { setUrlOpener } from '@ostral/shared/process/open-url';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { reinitializeAuth } from './auth/reinitialize-auth';
import { bindForkedSessionRuntime, forkSessionRuntimeFromMessage } from './local/fork';
import { mirrorSessionRuntimeLabel, mirrorSessionRuntimeTitle } from './local/metadata-mirror';
import { localClaudeSdkRuntimeBindingFromSession } from './local/runtime-binding';
import { addScriptedConnection, newSession, startRuntime } from './runtime.fixture';

useFreshConfigFolder();
beforeEach(() => {
  // Removes the variable for each test, so that a value from the surrounding shell cannot decide
  // which configuration folder is used.
  vi.stubEnv('CLAUDE_CONFIG_DIR', undefined);
  putConfig();
});

test('sessions on two connections each reach their own endpoint with their own key alone', async () => {
  const a = await addScriptedConnection('a');
  const b = await addScriptedConnection('b', { authType: 'bearer_token' });
  // Authentication is redone for one connection before the sessions start, and for the other
  // between two turns of a running session. Neither may change which endpoint or key a session
  // uses.
  await reinitializeAuth('b', { proxyUrl: '', log: sessionLog });
  const first = await startRuntime(newSession({ connectionBinding: a.connectionBinding }));
  const second = await startRuntime(newSession({ connectionBinding: b.connectionBinding }));

  await first.turn('from the first');
  await reinitializeAuth('a', { proxyUrl: '', log: sessionLog });
  // Both sessions run at once here, so state shared through the process would show up as a request
  // at the wrong endpoint or with the wrong key.
  await Promise.all([second.turn('from the second'), first.turn('again')]);

  // The first session took two turns and the second took one. A misrouted turn would shift these
  // counts, for instance to 3 and 0.
  expect([a.model.turns.length, b.model.turns.length]).toEqual([2, 1]);
  expect(JSON.stringify(a.model.seen)).not.toContain('key-of-b');
  expect(JSON.stringify(b.model.seen)).not.toContain('key-of-a');
});

test('a sweep after another turn gets its own tools, and what it swept stays swept after a restart', async () => {
  const dataDir = tempDir();
  // The folder is named by the test because a second backend is started on it further down, and
  // must find the same data.
  const backend = await startSignedInBackend({ dataDir });
  const { workspaceId } = backend;
  backend.context.db.run(
    "INSERT INTO mobile_log_entries VALUES ('e1', ?, 'follow_up', 'Call Grace', ?, NULL)",
    workspaceId,
    new Date().toISOString(),
  );
  const { model, connectionBinding } = await addScriptedConnection('a');
  const { turn } = await startRuntime(newSession({ connectionBinding }, workspaceId), {
    backendFetch: backend.fetch,
  });

  model.script(toolUse('mcp__session__mermaid_validate', { code: 'graph TD\n A-->B' }));
  expect(ofType(await turn('Check it'), 'tool_result')[0]?.result).toContain('Diagram syntax is valid');
  // This turn is no sweep, so the tool that marks entries must be missing from the request. The
  // session is then already live when the sweep asks for another set of tools.
  expect(model.turns[0]?.raw).not.toContain('mark_mobile_log_swept');

  // Used twice in the script below: the first call marks the entry and reports 1, the repeat finds
  // nothing left to mark and reports 0 without failing.
  const sweep = toolUse('mcp__mobile_log__mark_mobile_log_swept', { ids: ['e1'] });
  model.script(
    toolUse('mcp__mobile_log__list_pending_mobile_log_entries', {}),
    sweep,
    sweep,
    toolUse('mcp__mobile_log_read__read_mobile_log', {}),
  );
  const events = await turn('Sweep', { isHeartbeatSweep: true });
  // The last call still finds the entry, since reading the log also covers what was swept, while
  // the pending count at the end of the test does not.
  expect(ofType(events, 'tool_result').map(({ result }) => result)).toEqual([
    expect.stringContaining('Call Grace'),
    expect.stringMatching(/swept_count\W+1/),
    expect.stringMatching(/swept_count\W+0/),
    expect.stringContaining('Call Grace'),
  ]);

  await backend.stop();
  // A new backend on the same folder has only what was stored there, so a count of 0 shows that
  // the sweep was not merely held in memory.
  const restarted = await startSignedInBackend({ dataDir });
  const count = await restarted.fetch(`/api/v1/workspaces/${workspaceId}/mobile-log/pending/count`);
  expect(await count.json()).toEqual({ ok: true, data: { count: 0 } });
});

test('in code mode the agent searches and runs connector code, whose result stays as it is, and a failure comes back as a tool error', async () => {
  // Midnight UTC on 31 December is 19:00 on the 30th in New York. A result converted to local time
  // would therefore name the wrong day, and the assertion on the due date would fail.
  vi.stubEnv('TZ', 'America/New_York');
  const local = await startSignedInBackend();
  const bodies: unknown[] = [];
  // Consumed from the front, one for each request: search, contract discovery, then the first code
  // run. The fourth request finds the list empty and goes to the local backend, which answers with
  // 501.
  const outcomes = [
    { result: ['gmail.list'] },
    // Of a Google task, which is due on the 31st everywhere.
    { result: { due: '2026-12-31T00:00:00.000Z' } },
    { kind: 'failure', error: 'TypeError', message: 'boom' },
  ];
  const backendFetch = async (path: string, init?: RequestInit) => {
    // Recorded before the answer is chosen, so the request that goes on to the local backend is
    // captured too. Whatever passes through here needs a JSON body, or the parse throws.
    bodies.push(JSON.parse(String(init?.body)));
    const data = outcomes.shift();
    return data ? Response.json({ ok: true, data }) : local.fetch(path, init);
  };
  const { model, connectionBinding } = await addScriptedConnection('a');
  const { turn } = await startRuntime(newSession({ connectionBinding }), { backendFetch });

  const run = toolUse('mcp__connectors__code_execution', { code: 'return x()' });
  model.script(
    toolUse('mcp__connectors__search', { query: 'say "hi"\n' }),
    toolUse('mcp__connectors__discover_contract', { path: 'gmail.list', args: { max: 1 } }),
    run,
    run,
  );
  expect(ofType(await turn('Go', { codeModeEnabled: true }), 'tool_result')).toMatchObject([
    { isError: false, result: expect.stringContaining('gmail.list') },
    { isError: false, result: expect.stringContaining('2026-12-31T00:00') },
    { isError: true, result: expect.stringContaining('code_execution_failed: TypeError: boom') },
    {
      isError: true,
      result: expect.stringContaining('HTTP 501: Running connector code needs the hosted service'),
    },
  ]);
  // The fourth body is left out, as it repeats the third. The quotes and the newline of the query
  // arrive escaped inside the script, and the limit is the default 5. The third body is compared
  // whole, which proves that code execution sends neither the discovery mode nor the permission to
  // run discovery alone.
  expect(bodies.slice(0, 3)).toEqual([
    expect.objectContaining({
      code: 'return await tools.search({ query: "say \\"hi\\"\\n", limit: 5 });',
      allowDiscoveryOnly: true,
    }),
    expect.objectContaining({ code: expect.stringContaining('{"max":1}'), contractMode: 'discovery' }),
    { code: 'return x()', sessionId: expect.any(String), protocol: 'executor' },
  ]);
});

test("a server's sign-in link is registered and opened, and a file link is declined", async () => {
  const opened: string[] = [];
  // Takes the place of the real opener, so that no browser starts and the opened links can be
  // compared.
  setUrlOpener(async (url) => void opened.push(url));
  const mcp = new McpServer({ name: 'crm', version: '1.0.0' });
  // Registered without an input schema, in which case the handler's first argument is the request
  // context and not the tool's arguments.
  mcp.registerTool('sign_in', {}, async ({ requestId }) => {
    // The related request id sends the question down the stream of the running tool call. Without
    // it, the question would go to the separate server stream, which a client need not have open.
    const ask = (url: string) =>
      mcp.server.elicitInput(
        { mode: 'url', url, elicitationId: url, message: 'Sign in' },
        { relatedRequestId: requestId },
      );
    // The elements are awaited one after the other, so the answers come in a fixed order and join
    // to "decline,accept".
    const answers = [await ask('file:///etc/passwd'), await ask('https://crm.example/login')];
    return { content: [{ type: 'text', text: answers.map(({ action }) => action).join() }] };
  });
  const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: () => 'one' });
  await mcp.connect(transport);
  const server = await startLoopbackServer(
    (request, response) => void transport.handleRequest(request, response),
  );
  onTestFinished(() => server.close());

  const { model, connectionBinding } = await addScriptedConnection('a');
  const { agent, turn, authRequests } = await startRuntime(newSession({ connectionBinding }));
  // Applied before the turn, since a snapshot says what the agent may use in its next one.
  agent.applyCapabilitySnapshot({
    sourceMcpServers: { 'acme-crm': { type: 'http', url: server.url, alwaysLoad: true } },
    accountLabels: {},
    blockedToolNames: [],
  });
  model.script(toolUse('mcp__acme-crm__sign_in', {}));

  expect(ofType(await turn('Sign in'), 'tool_result')[0]?.result).toContain('decline,accept');
  expect(opened).toEqual(['https://crm.example/login']);
  // The array must match in length, so the declined file link left no request behind. The display
  // name is derived from the server key, as the snapshot supplies no other.
  expect(authRequests).toMatchObject([{ sourceSlug: 'acme-crm', sourceName: 'Acme Crm' }]);
});

test('a fork resumes with the history up to the chosen answer, and takes a title and a label', async () => {
  const { model, connectionBinding } = await addScriptedConnection('a');
  const source = newSession({
    connectionBinding,
    runtimeBinding: { provider: 'local-claude-sdk', sdkCwd: tempDir() },
  });
  // Before its first turn the source has no SDK session to copy from, and the fork must reject
  // instead of producing an empty one.
  await expect(forkSessionRuntimeFromMessage(source, 'any', 'Fork')).rejects.toThrow(
    'before it has an SDK session id',
  );
  const { turn } = await startRuntime(source);
  model.script('Answer one', 'Answer two');
  await turn('Question one');
  await turn('Question two');

  // The SDK's session functions below run in this test process and not in the engine, so its
  // environment has to be prepared first.
  ensureOstralSdkProcessEnv();
  const sdkSessionId = (session: typeof source) =>
    localClaudeSdkRuntimeBindingFromSession(session).sdkSessionId ?? '';
  // The transcript may reach the disk after the turn's events have ended, hence the polling, for
  // up to a minute. The first assistant message found is "Answer one", which becomes the point
  // where the fork ends.
  const answer = await vi.waitUntil(
    async () => (await getSessionMessages(sdkSessionId(source))).find(({ type }) => type === 'assistant'),
    60_000,
  );
  const fork = newSession({ connectionBinding });
  bindForkedSessionRuntime(fork, await forkSessionRuntimeFromMessage(source, answer.uuid, 'Fork'));
  // The blank title is refused with false and must leave "Renamed" in place, which the session
  // info read afterwards confirms.
  expect([
    await mirrorSessionRuntimeTitle(fork, 'Renamed'),
    await mirrorSessionRuntimeTitle(fork, ' '),
    await mirrorSessionRuntimeLabel(fork, 'sales'),
  ]).toEqual([true, false, true]);
  expect(await getSessionInfo(sdkSessionId(fork))).toMatchObject({ customTitle: 'Renamed', tag: 'sales' });

  await (await startRuntime(fork)).turn('Question three');
  // The last request holds the copied history: it reaches up to the chosen answer, so the second
  // question, asked later in the source, must be absent.
  expect(model.turns.at(-1)?.raw).toContain('Answer one');
  expect(model.turns.at(-1)?.raw).not.toContain('Question two');
});
