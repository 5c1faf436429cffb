/*
 * Runs the settings' handlers against real configuration files and small test servers, with the
 * browser, the broadcasts and the session service's calls replaced by mocks. Most tests call a
 * handler directly and look at its answer, the stored entry and the broadcasts. The last one goes
 * through the router instead, because errors thrown while parsing become answers only there.
 */
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { LOCAL_MCP_STARTERS } from '@ostral/shared/local-mcp/starters/starter-catalog';
import { startHttpMcpServer } from '@ostral/testkit/mcp-servers/http-server';
import { stdioNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { startOAuthMcpServer } from '@ostral/testkit/mcp-servers/oauth-server';
import { expect, test, vi } from 'vitest';
import { createRouter } from '../../ipc/router';
import { StartupReadiness } from '../../ipc/startup-readiness';
import { McpDiscoveryService } from '../discovery/discovery-service';
import { setUpLocalMcp, succeeded, untilTestEnds } from '../local-mcp.fixture';
import { LocalMcpReconnectSessionService } from '../reconnect/reconnect-session-service';
import { createLocalMcpRpcs } from './local-mcp-rpc';

useFreshConfigFolder();

/**
 * Returns the mocks beside the handlers, so a test can see which pages were opened and what was
 * announced. The install service and the port rotation are bare mocks that return undefined, so no
 * test here can rely on their results.
 */
function setUp(servers: Record<string, unknown> = {}) {
  const localMcp = setUpLocalMcp(servers);
  const openExternal = vi.fn(async () => {});
  const broadcastInvalidation = vi.fn();
  const rpcs = createLocalMcpRpcs({
    ...localMcp,
    discoveryService: new McpDiscoveryService(),
    installService: { preview: vi.fn(), apply: vi.fn() },
    reconnectService: new LocalMcpReconnectSessionService({ createSession: vi.fn(), sendMessage: vi.fn() }),
    browserReturnServer: {
      // Reports the listener as ready without opening a port, so `startOAuth` goes on to the
      // status service.
      ensureAvailable: async () => ({ ok: true }),
      getDevOAuthCallbackPortsInspection: () => undefined,
      rotateLocalMcpOAuthCallbackPort: vi.fn(),
    },
    runtime: { resolveRuntimePath: (key) => `/app/${key}` },
    openExternal,
    broadcastInvalidation,
  });
  return { ...localMcp, rpcs, openExternal, broadcastInvalidation };
}

test('every starter can be previewed, with no placeholder of the product left in it', async () => {
  const { rpcs } = setUp();
  const request = { workspaceId: 'w', targetScope: 'workspace', operation: 'add', candidateTrust: 'curated' };
  // Goes through the whole catalogue, so a newly added starter is covered without a change here.
  for (const { id, defaultKey } of LOCAL_MCP_STARTERS) {
    const { data } = succeeded(await rpcs['localMcp.previewInstall']({ ...request, starterId: id }));
    expect(data.key).toBe(defaultKey);
    expect(data.diff).not.toContain('OSTRAL_');
  }
});

test('an added OAuth server that needs its account is a success, and signing in opens the browser', async () => {
  const { mcpUrl } = await untilTestEnds(startOAuthMcpServer());
  const { rpcs, address, openExternal } = setUp();
  const configText = JSON.stringify({ type: 'http', url: mcpUrl, authType: 'oauth' });
  const request = { ...address('hosted'), operation: 'add', candidateTrust: 'protocol_verified', configText };
  // The preview carries the fingerprints that applying demands, which is why it is spread into the
  // next request.
  const { data: preview } = succeeded(await rpcs['localMcp.previewInstall'](request));
  // Here `needs_auth` is part of a success, unlike in `storeCredential`, where a status other than
  // `connected` is refused.
  expect(await rpcs['localMcp.applyPatch']({ ...request, ...preview, verifyConnection: true })).toMatchObject(
    {
      data: { status: { status: 'needs_auth' } },
    },
  );
  succeeded(await rpcs['localMcp.startOAuth'](address('hosted')));
  // Only the origin is compared, as the path and query of the authorization page are the
  // provider's own.
  expect(openExternal).toHaveBeenCalledWith(expect.stringContaining(new URL(mcpUrl).origin));
});

test('a credential that fails its check stays stored, and the pages hear of it', async () => {
  // The server is made to crash at its start, so the check fails whatever value is stored.
  const app = setUp({ notes: stdioNotesServer({ API_KEY: '$UNSET_KEY' }, 'crash', 'API_KEY') });
  const request = {
    ...app.address('notes'),
    ...app.row('notes'),
    slot: 'env.API_KEY',
    value: 'wrong-key-value',
  };
  const answer = await app.rpcs['localMcp.storeCredential']({ ...request, verifyConnection: true });
  expect(answer).toMatchObject({
    error: { category: 'conflict', message: expect.stringContaining('health check is still start_failed') },
  });
  // The refusal quotes the outcome of the check, and the secret must not slip into it.
  expect(JSON.stringify(answer)).not.toContain(request.value);
  expect(app.row('notes').credentialSlots).toMatchObject([{ state: 'credential_ref' }]);
  // The one broadcast comes from `verifyChangedServer`. A second one in the handler would fail
  // this line.
  expect(app.broadcastInvalidation).toHaveBeenCalledExactlyOnceWith('localMcpConfig');
});

test('a status does not outlive the credential that it was found with', async () => {
  const token = 'a-good-token-value';
  const { mcpUrl } = await untilTestEnds(startHttpMcpServer({ token }));
  const app = setUp({ notes: { type: 'http', url: mcpUrl, headers: { Authorization: '$UNSET_TOKEN' } } });
  // Leaves out `verifyConnection`, so storing takes the branch that forgets the status.
  const store = async (value: string) => {
    const request = { ...app.address('notes'), ...app.row('notes'), slot: 'headers.Authorization', value };
    succeeded(await app.rpcs['localMcp.storeCredential'](request));
  };
  await store(`Bearer ${token}`);
  // Gives the service a status to remember. Without it, the empty list at the end would prove
  // nothing.
  expect(await app.check('notes')).toMatchObject({ status: 'connected' });
  await store('Bearer another-token-value');
  const { servers } = app.inspect();
  // Empty, not "failed": nobody has checked the server with the second value yet.
  expect(await app.statusService.getStatusProjection({ workspaceId: 'w', servers })).toEqual([]);
});

// Each row changes one valid request for "notes". The first two break the schema: "update" is no
// operation, and an empty key is too short. The ftp address is a well-formed string for the
// schema, so its failure is reported as internal and not as bad input.
test.each([
  ['localMcp.previewInstall', { operation: 'update' }, 'input_invalid', 'terminal'],
  ['localMcp.checkServer', { key: '' }, 'input_invalid', 'terminal'],
  ['localMcp.checkServer', { workspaceId: 'gone' }, 'resource_not_found', 'terminal'],
  ['localMcp.startOAuth', {}, 'input_invalid', 'terminal'],
  ['localMcp.setEditToolsDisabled', { configFingerprint: 'old', disabled: true }, 'conflict', 'retry'],
  ['localMcp.resolveHostedUrlCandidate', { url: 'ftp://example.com' }, 'internal', 'retry'],
] as const)('%s with %j answers %s, %s', async (method, params, category, kind) => {
  const { rpcs, address, broadcastInvalidation } = setUp({ notes: stdioNotesServer() });
  const startupReadiness = new StartupReadiness([]);
  // The router turns a thrown parse error into an answer with a category. Called directly, the
  // handler would reject instead.
  const route = createRouter({ rpcs, resources: {}, startupReadiness, deviceId: 'dvc_test' });
  const request = { type: 'rpc', method, params: { ...address('notes'), ...params } };
  expect(await route(1, request)).toMatchObject({ error: { category, recovery: { kind } } });
  // None of these requests changed anything, so no page may be told to load again.
  expect(broadcastInvalidation).not.toHaveBeenCalled();
});
