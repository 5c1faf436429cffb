import { chmodSync, readFileSync, renameSync, statSync, symlinkSync } from 'node:fs';
import { inConfigDir, put, read, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { loadUserMcpServers } from '@ostral/shared/local-mcp/config/config-files';
import { keptMode } from '@ostral/testkit/kept-mode';
import { needs } from '@ostral/testkit/needs';
import { expect, test } from 'vitest';
import { filesContaining, setUpLocalMcp, succeeded } from '../local-mcp.fixture';
import { applyLocalMcpPatch, previewLocalMcpInstall } from './add-and-remove';
import { applyLocalMcpCredentialMigration, previewLocalMcpCredentialMigration } from './credential-migration';
import { setLocalMcpEditToolsDisabled, storeLocalMcpCredential } from './entry-edits';
import { materializeStarterConfig } from './materialize-starter';

useFreshConfigFolder();

/** As only a user writes it, by hand. */
const KEY = 'My API ';
const hosted = {
  type: 'http',
  url: 'https://www.notes.example/mcp',
  headers: { Authorization: 'Bearer hunter2' },
};
const add = {
  workspaceId: 'w',
  targetScope: 'global',
  operation: 'add',
  candidateTrust: 'protocol_verified',
  configText: JSON.stringify(hosted),
} as const;

test('a stale review is refused; a fresh one is backed up, keeps unknown keys and is undone whole by a removal', async () => {
  const services = setUpLocalMcp({});
  const stale = succeeded(await previewLocalMcpInstall(add)).preview;
  expect(JSON.stringify(stale)).not.toContain('hunter2');
  const byHand = '\uFEFF{"theme":"dark","mcpServers":{"old":{"command":"old","note":1}}}';
  put('mcp.json', byHand);
  chmodSync(inConfigDir('mcp.json'), 0o640);
  expect(await applyLocalMcpPatch({ ...add, ...stale }, services)).toMatchObject({ error: 'conflict' });

  const { preview } = succeeded(await previewLocalMcpInstall(add));
  const swapped = {
    ...add,
    ...preview,
    configText: JSON.stringify({ ...hosted, url: 'https://evil.example' }),
  };
  expect(await applyLocalMcpPatch(swapped, services)).toMatchObject({
    message: expect.stringContaining('reviewed diff'),
  });
  const { backupPath = '', key } = succeeded(await applyLocalMcpPatch({ ...add, ...preview }, services));
  expect(key).toBe('notes.example');
  expect(readFileSync(backupPath, 'utf8')).toBe(byHand);
  expect([inConfigDir('mcp.json'), backupPath].map((path) => statSync(path).mode & 0o777)).toEqual([
    keptMode(0o640),
    keptMode(0o600),
  ]);
  expect(filesContaining('hunter2')).toEqual([]);

  const remove = { ...services.address(key), operation: 'remove' } as const;
  succeeded(
    await applyLocalMcpPatch(
      { ...remove, ...succeeded(await previewLocalMcpInstall(remove)).preview },
      services,
    ),
  );
  expect(JSON.parse(read('mcp.json'))).toEqual({
    theme: 'dark',
    mcpServers: { old: { command: 'old', note: 1 } },
  });
  expect(await getCredentialManager().list()).toEqual([]);
});

test.each([
  [{ candidateTrust: 'manual' }, 'require protocol verification'],
  [{ configText: '{"command":"rm"}' }, 'only add command MCPs from'],
  [
    { configText: JSON.stringify({ ...hosted, authType: 'oauth' }) },
    'credential slots: headers.Authorization',
  ],
  [{ configText: JSON.stringify({ ...hosted, headers: { A: '[redacted]' } }) }, 'Replace redacted values'],
  [{ candidateTrust: 'curated', starterId: 'nope', configText: '' }, 'Unknown Custom MCP starter'],
  [{ targetScope: 'workspace', key: 'taken' }, '"taken" already exists'],
  [{ targetScope: 'workspace', key: 'faulty' }, '"faulty" already exists'],
  [{ key: 'a b' }, 'can only contain'],
  [{ operation: 'remove', key: 'constructor' }, 'does not exist'],
] as const)('refuses %j', async (change, message) => {
  setUpLocalMcp({ taken: { command: 'x' }, faulty: {} });
  expect(await previewLocalMcpInstall({ ...add, ...change })).toMatchObject({
    ok: false,
    message: expect.stringContaining(message),
  });
});

test.each(['Basic SECRET-b', 'SECRET-bare'])(
  'a migration takes every secret out of the file and all its backups, and the server gets the same values, such as %s',
  async (authorization) => {
    const config = {
      type: 'http',
      url: 'https://SECRET-bot:SECRET%25pa$Sword@host.example/mcp?key=SECRET-1&page=2&key=SECRET-2',
      headers: {
        Authorization: authorization,
        'X-Api-Key': 'SECRET-k',
        'X-Session': 'Bearer SECRET-s',
        'X-Git': 'ghp_SECRET12345',
      },
    };
    const services = setUpLocalMcp({ [KEY]: config });
    const request = services.address(KEY);
    succeeded(await setLocalMcpEditToolsDisabled({ ...request, ...services.row(KEY), disabled: true }));

    const { preview } = succeeded(await previewLocalMcpCredentialMigration(request));
    succeeded(await applyLocalMcpCredentialMigration({ ...request, ...preview }, services));
    expect(filesContaining('SECRET')).toEqual([]);
    expect(await previewLocalMcpCredentialMigration(request)).toMatchObject({ error: 'conflict' });

    const stored = loadUserMcpServers()[KEY]!;
    const resolve = (serverKey: string) =>
      services.credentialService.resolveConfig({ ...request, serverKey, config: stored });
    expect(succeeded(await resolve(KEY)).config).toEqual({
      ...config,
      url: config.url.replace(/\/\/.*@/, '//'),
    });
    expect(await resolve('thief')).toMatchObject({ error: 'malformed_credential_ref' });
  },
);

test('removing a server that was never migrated leaves its secret in no backup', async () => {
  const services = setUpLocalMcp({ [KEY]: hosted });
  const remove = { ...services.address(KEY), operation: 'remove' } as const;
  succeeded(await setLocalMcpEditToolsDisabled({ ...remove, ...services.row(KEY), disabled: true }));
  const { preview } = succeeded(await previewLocalMcpInstall(remove));
  succeeded(await applyLocalMcpPatch({ ...remove, ...preview }, services));
  expect(filesContaining('hunter2')).toEqual([]);
});

test('of two edits made from the same file, the second is a conflict and stores nothing', async () => {
  const services = setUpLocalMcp({
    git: { command: 'git', env: { A_TOKEN: '$A_TOKEN', B_TOKEN: '$B_TOKEN' } },
  });
  const request = { ...services.address('git'), ...services.row('git'), value: 'typed' };
  const results = await Promise.all(
    ['env.A_TOKEN', 'env.B_TOKEN'].map((slot) => storeLocalMcpCredential({ ...request, slot }, services)),
  );
  expect(results.filter(({ ok }) => ok)).toHaveLength(1);
  expect(await getCredentialManager().list()).toHaveLength(1);
  expect(await setLocalMcpEditToolsDisabled({ ...request, disabled: true })).toMatchObject({
    error: 'conflict',
  });
});

test.each([
  [`Basic \${API_KEY}`, 'Basic '],
  ['$API_KEY', 'Bearer '],
])('a token typed for %s, and the next one, are sent after %j', async (Authorization, scheme) => {
  const services = setUpLocalMcp({
    api: { type: 'http', url: 'https://api.example/mcp', headers: { Authorization } },
  });
  for (const value of ['first', 'second']) {
    const request = { ...services.address('api'), ...services.row('api'), slot: 'headers.Authorization' };
    succeeded(await storeLocalMcpCredential({ ...request, value }, services));
    const server = { ...request, serverKey: 'api', config: loadUserMcpServers().api! };
    expect(await services.credentialService.resolveConfig(server)).toMatchObject({
      config: { headers: { Authorization: scheme + value } },
    });
  }
});

test('a key typed for a part of a value does not replace the whole of it', async () => {
  const uri = (user: string, password: string) => `postgres://${user}:${password}@db.example/shop`;
  const services = setUpLocalMcp({
    db: { command: 'db', env: { DB_URI: uri(`\${DB_USER}`, `\${DB_KEY}`) } },
  });
  const request = { ...services.address('db'), ...services.row('db'), slot: 'env.DB_URI' };
  expect(await storeLocalMcpCredential({ ...request, value: 'typed' }, services)).toMatchObject({
    message: expect.stringContaining(`with \${DB_USER} and \${DB_KEY} filled in`),
  });
  expect(read('mcp.json')).toContain('@db.example');
  succeeded(await storeLocalMcpCredential({ ...request, value: uri('me', 'typed') }, services));
});

test('a file behind a link is changed in its place', async () => {
  needs('links to files');
  const services = setUpLocalMcp({ git: { command: 'git' } });
  renameSync(inConfigDir('mcp.json'), inConfigDir('dotfile.json'));
  symlinkSync('dotfile.json', inConfigDir('mcp.json'));
  const request = { ...services.address('git'), ...services.row('git'), disabled: true };
  succeeded(await setLocalMcpEditToolsDisabled(request));
  expect(read('dotfile.json')).toContain('disableEditTools');
});

test("a starter gets the workspace's values and keeps the placeholders that the user fills", () => {
  const named = (name: string) => `\${${name}}`;
  const starter = {
    type: 'stdio' as const,
    command: named('OSTRAL_PLAYWRIGHT_PROXY_COMMAND'),
    args: [named('OSTRAL_MCP_WORKSPACE_ROOT')],
    env: { TOKEN: named('TOKEN') },
  };
  const runtime = { resolveRuntimePath: () => '/app', scriptRuntimeEnv: { AS_SCRIPT: '1' } };
  expect(materializeStarterConfig(starter, { id: 'w', rootPath: '/a$&b' }, runtime)).toEqual({
    type: 'stdio',
    command: '/app',
    args: ['/a$&b'],
    env: { AS_SCRIPT: '1', TOKEN: named('TOKEN') },
  });
});
