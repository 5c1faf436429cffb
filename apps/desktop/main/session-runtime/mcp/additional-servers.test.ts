/*
 * Tests how a session's extra MCP servers are gathered, merged and observed, together with the
 * catalog cache and the catalog search. A shared helper builds a full set from four made-up user
 * servers, a small managed catalog and a fake browser lease, and several tests then filter or
 * observe that set. The timing tests call the loader or the cache directly, with clocks they
 * control. The cache lives in module state keyed by workspace, so tests that share a workspace id
 * would see one another's entries.
 */
import { randomUUID } from 'node:crypto';
import { sleep } from '@ostral/core/async/delay';
import { searchCatalog } from '@ostral/core/integrations/search-catalog';
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import { sessionLog } from '@ostral/shared/logging/logger';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { LocalMcpStatusPort, ManagedCatalogPort, ManagedMcpServers } from '../ports';
import { buildAdditionalMcpServers } from './additional-servers';
import { filterAdditionalMcpServers } from './filter-servers';
import { captureLocalMcpServerStatuses } from './local-mcp-observer';
import { getManagedCatalogSoon, getWorkspaceManagedCatalog } from './managed-catalog-cache';
import { loadUserServers } from './user-servers';

/**
 * The url doubles as a label of origin: 'managed', 'user' or 'browser' in a merged result shows
 * which source won.
 */
const http = (url: string) => ({ type: 'http', url }) as const;
/**
 * The key 'shared' is also a user server below, which sets up the collision. Its backend type
 * 'local' is not a sandboxed one, so it survives code mode, while 'gmail' with 'composio' does
 * not.
 */
const CATALOG: ManagedMcpServers = {
  servers: { gmail: http('managed'), shared: http('managed') },
  slugToProvider: {},
  serverBackendTypes: { gmail: 'composio', shared: 'local' },
  selfIdentities: {},
  accountLabels: {},
  localApps: [],
};

/**
 * Active by default, because the observer ignores entries in any other state.
 */
function entry(key: string, editToolsDisabled = false): LocalMcpServerEntry {
  return {
    key,
    scope: 'global',
    path: 'mcp.json',
    configFingerprint: key,
    editToolsDisabled,
    transport: 'stdio',
    preview: '',
    redactedConfig: {},
    effective: true,
    effectiveState: 'active',
  };
}

async function build(
  buildManagedMcpServers: ManagedCatalogPort['buildManagedMcpServers'] = async () => CATALOG,
) {
  // A fresh id for each build keeps a catalog cached by one test out of the next.
  const workspaceId = randomUUID();
  // One server for each outcome: 'broken' cannot launch, 'guarded' and 'partial' have their edit
  // tools disabled, and 'shared' collides with a managed server.
  const servers = [entry('broken'), entry('guarded', true), entry('partial', true), entry('shared')];
  // The second tool has no classification, so it does not count as a read tool. Its dot becomes an
  // underscore in the qualified name that the first test expects.
  const tools = [{ name: 'list', classification: 'read' as const }, { name: 'files.write' }];
  // Answers that something was updated, because the observer broadcasts on that answer alone.
  const record = vi.fn<LocalMcpStatusPort['recordRuntimeStatus']>(async () => ({ ok: true, updated: true }));
  const statusService: LocalMcpStatusPort = {
    // 'partial' claims 3 tools but lists 2, so its edit tools cannot all be named and the whole
    // server is left out. 'guarded' lists both of its tools, so it stays and just files.write is
    // disallowed.
    prepareServerForLaunch: async ({ key }) =>
      key === 'broken'
        ? { ok: true, launchable: false, status: { status: 'start_failed' } }
        : {
            ok: true,
            launchable: true,
            config: http('user'),
            status: { tools, toolCount: key === 'partial' ? 3 : 2 },
          },
    lastWorking: () => undefined,
    recordRuntimeStatus: record,
    recordRuntimeToolResult: vi.fn(),
    recordRuntimeElicitation: vi.fn(),
  };
  const additional = await buildAdditionalMcpServers({
    workspaceId,
    workspaceRootPath: tempDir(),
    sessionId: 's',
    backendUrl: '',
    authProvider: { resolveCredential: async () => ({ type: 'resolved', jwt: 'jwt', expiresAt: 0 }) },
    ports: {
      localMcp: {
        loadUserMcpServers: () => Object.fromEntries(servers.map(({ key }) => [key, { type: 'stdio' }])),
        inspectLocalMcpConfigForWorkspace: () => ({ workspaceId, servers }),
        statusService,
      },
      managedCatalog: {
        buildManagedMcpServers,
        // Makes the rejected catalog in the first test count as a 'transient' failure.
        isRetryableManagedCatalogError: () => true,
        fetchIntegrationsCatalog: vi.fn(),
      },
      chromeBroker: { acquireSessionChrome: () => ({ serverConfig: http('browser') }) },
    },
  });
  return { additional, statusService, record, workspaceId };
}

test('leaves out what fails its checks, and does without a catalog that cannot be loaded', async () => {
  const { additional } = await build(() => Promise.reject(new Error('offline')));
  // 'partial' is missing here and also from the skipped entries below, as it is reported in the
  // edit policy list instead.
  expect(Object.keys(additional.userServers)).toEqual(['guarded', 'shared']);
  expect(Object.keys(additional.skippedUserServerEntries)).toEqual(['broken']);
  expect(additional).toMatchObject({
    localMcpDisallowedTools: ['mcp__guarded__files_write'],
    localMcpEditPolicySkippedServers: ['partial'],
    managedCatalogStatus: 'load_failed',
    managedCatalogLoadFailure: 'transient',
  });
});

test('a server for which one message has waited in vain does not hold up the next, until it was seen to work', async () => {
  // Only performance is faked. Date and the timers stay real, so the waits inside the loader still
  // run out by themselves.
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  // The first call answers after an apparent ten seconds, and the later ones hang for good unless
  // a test step queues another answer.
  const prepareServerForLaunch = vi
    .fn<LocalMcpStatusPort['prepareServerForLaunch']>(() => new Promise(() => {}))
    .mockImplementationOnce(async () => {
      // Moves the faked performance clock on by ten seconds without spending them.
      vi.advanceTimersByTime(10_000);
      return { ok: true, launchable: false, status: { status: 'needs_auth' } };
    });
  let checkedAt: number | undefined;
  const load = () =>
    loadUserServers(
      {
        loadUserMcpServers: () => ({ hung: {} }),
        inspectLocalMcpConfigForWorkspace: () => ({ workspaceId: 'w', servers: [entry('hung')] }),
        statusService: {
          prepareServerForLaunch,
          lastWorking: () => (checkedAt === undefined ? undefined : { checkedAt }),
        } as Partial<LocalMcpStatusPort> as LocalMcpStatusPort,
      },
      'w',
      tempDir(),
    );
  // The second load meets a promise that does not settle, so it can finish only because the loader
  // stops waiting.
  for (const { skippedUserServerEntries } of [await load(), await load()])
    expect(Object.keys(skippedUserServerEntries)).toEqual(['hung']);

  // One millisecond ahead, so that the sighting is later than both failed loads even if the clock
  // has not moved since.
  checkedAt = Date.now() + 1;
  prepareServerForLaunch.mockImplementationOnce(async () => {
    // A real delay of 600 ms, which the loader has to sit through now that the server was seen to
    // work.
    await sleep(600);
    return { ok: true, launchable: true, status: {}, config: http('hung') };
  });
  expect(Object.keys((await load()).userServers)).toEqual(['hung']);
});

test('merges by precedence, source overrides and code mode', async () => {
  const { additional } = await build();
  expect(filterAdditionalMcpServers(additional, []).merged).toMatchObject({
    guarded: http('user'),
    shared: http('managed'),
  });
  // The limit to 'gmail' removes the user's servers and 'shared', but the browser stays, since
  // built-in servers are not subject to source overrides.
  expect(Object.keys(filterAdditionalMcpServers(additional, ['gmail']).merged)).toEqual([
    'chrome-browser',
    'gmail',
  ]);
  // Code mode drops the user's servers and 'gmail', and marks what is left to be loaded up front.
  expect(
    filterAdditionalMcpServers(additional, undefined, { codeModeManagedConnectorsOnly: true }).merged,
  ).toEqual({
    'chrome-browser': { ...http('browser'), alwaysLoad: true },
    shared: { ...http('managed'), alwaysLoad: true },
  });
});

test("records the engine's view of the user's servers, and of no others", async () => {
  const { additional, statusService, record, workspaceId } = await build();
  // 'guarded' is reported twice: pending, which records nothing, and then connected with an empty
  // tool list, which counts as degraded. 'shared' belongs to the managed server here and
  // 'chrome-browser' is built in, so neither is recorded.
  const getMcpServerStatuses = async () => [
    { name: 'guarded', status: 'pending' as const },
    ...['guarded', 'shared', 'chrome-browser'].map((name) => ({
      name,
      status: 'connected' as const,
      tools: [],
    })),
  ];
  const session = {
    workspace: { id: workspaceId },
    agent: { getMcpServerStatuses },
    lastAdditionalServers: additional,
  };
  // The broadcast itself resolves this promise. The observer goes through all statuses in one
  // synchronous loop before any answer arrives, so every recording has been made by then. If
  // nothing were recorded, the test would time out.
  await new Promise((broadcastInvalidation) =>
    captureLocalMcpServerStatuses(session, { statusService, broadcastInvalidation, log: sessionLog }),
  );
  expect(record.mock.calls).toMatchObject([
    [{ key: 'guarded', status: 'degraded', diagnostic: { message: 'Server returned no tools.' } }],
  ]);
});

test('shares a catalog for thirty seconds and one token, but never a failed one', async () => {
  // The first fetch fails and the later ones succeed.
  const fetchCatalog = vi.fn(async () => CATALOG).mockRejectedValueOnce(new Error('offline'));
  const fetchesAfter = async (seconds: number, jwt = 'one') => {
    await getWorkspaceManagedCatalog(
      { backendUrl: '', jwt, workspaceId: 'w' },
      { build: fetchCatalog, now: () => seconds * 1000 },
    ).catch(() => {});
    return fetchCatalog.mock.calls.length;
  };
  // The failure at 0 s is dropped, so the second call fetches again. At 10 s that catalog is
  // shared, at 31 s it is past its thirty seconds, and a new token forces a fourth fetch at the
  // same moment.
  expect([
    await fetchesAfter(0),
    await fetchesAfter(0),
    await fetchesAfter(10),
    await fetchesAfter(31),
    await fetchesAfter(31, 'two'),
  ]).toEqual([1, 2, 2, 3, 4]);
});

// 'mail' puts a match in the name before one inside an id, and 'slak' shows that a typo is
// forgiven. 'google chat' finds nothing because its words belong to different items. A single
// letter finds nothing, while a blank query finds all.
test.each([
  ['mail', ['outlook', 'gmail']],
  ['slak', ['slack']],
  ['google chat', []],
  ['l', []],
  [' ', ['gmail', 'outlook', 'slack']],
])('searching the catalog for %j finds %j', (query, ids) => {
  const items = [
    { id: 'gmail', name: 'Inbox', provider: 'google' },
    { id: 'outlook', name: 'Outlook Mail', provider: 'microsoft' },
    { id: 'slack', name: 'Slack', provider: 'slack', keywords: ['chat'] },
  ];
  expect(searchCatalog(items, query).map(({ id }) => id)).toEqual(ids);
});

test('a backend that stalls holds up one message, and the last known apps stay', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const request = { backendUrl: '', jwt: 'a', workspaceId: randomUUID() };
  // The first build succeeds at once, and each later one hangs.
  const build = vi.fn(() => new Promise<ManagedMcpServers>(() => {})).mockResolvedValueOnce(CATALOG);
  // Races the catalog against the fake clock, so a load that outlasts waitMs reports 'still
  // waiting'. A rejection is turned into its text for comparison.
  const load = (waitMs: number, more = {}) => {
    const catalog = getManagedCatalogSoon({ ...request, ...more }, { build }).catch(String);
    return Promise.race([catalog, vi.advanceTimersByTimeAsync(waitMs).then(() => 'still waiting')]);
  };
  expect(await load(0)).toBe(CATALOG);
  // Exactly the lifetime of a cached catalog, so the next load has to build again.
  await vi.advanceTimersByTimeAsync(30_000);
  // With a catalog to fall back on, the wait is 1500 ms: still open at 1400, and over after the
  // 200 that follow.
  expect(await load(1400)).toBe('still waiting');
  await vi.advanceTimersByTimeAsync(200);
  // The noted failure is recent, so this load skips the wait and gets the last known catalog
  // without a third build.
  expect(await load(0)).toBe(CATALOG);
  expect(build).toHaveBeenCalledTimes(2);
  const unknown = { workspaceId: randomUUID() };
  // A workspace with no known catalog waits 5000 ms, so 4900 is not yet enough. Once that has
  // passed there is nothing to fall back on, and the stored error is thrown at once.
  expect(await load(4900, unknown)).toBe('still waiting');
  await vi.advanceTimersByTimeAsync(200);
  expect(await load(0, unknown)).toContain('did not come in time');
});
