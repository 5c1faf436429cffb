/*
 * The tests run credential managers over one encrypted file in a temporary folder and check what
 * is left on disk after restarts, key changes, damage and refused file access. Most of them seed
 * one secret, interfere with the file or its folder, and then read through a fresh manager, which
 * has nothing in memory and so must answer from disk. The last two tables need no store: they
 * check how account keys are parsed and how a hardware id is read from system output.
 */
import { chmodSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { keptMode } from '@ostral/testkit/kept-mode';
import { needs } from '@ostral/testkit/needs';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test } from 'vitest';
import { accountToCredentialId, credentialIdToAccount } from './account-key';
import { createSalt, decryptStore, deriveCurrentKey, deriveLegacyKey, encryptStore } from './file-format';
import { lookupHardwareMachineId } from './machine-id';
import { CredentialManager } from './manager';
import { SecureStorageBackend } from './secure-storage';
import type { CredentialId } from './types';

const SECRET = 'sk-very-secret';

/**
 * `restart` builds a new backend over the same path, so no decrypted copy or cached key carries
 * over. The machine name goes into key derivation, so another name acts like another machine
 * opening the same file.
 */
async function storeWithKey() {
  const dir = tempDir();
  const file = join(dir, 'credentials.enc');
  const restart = (machine = 'machine-a') =>
    new CredentialManager(() => [new SecureStorageBackend(file, () => machine)]);
  await restart().setLlmApiKey('work', SECRET);
  return { dir, file, restart };
}

test('a secret survives a restart in a private file that does not show it', async () => {
  const { file, restart } = await storeWithKey();
  expect(await restart().getLlmApiKey('work')).toBe(SECRET);
  expect(readFileSync(file, 'latin1')).not.toContain(SECRET);
  expect(statSync(file).mode & 0o777).toBe(keptMode(0o600));
});

test('secrets outlive a run under another machine id, even one that writes', async () => {
  const { dir, restart } = await storeWithKey();
  const stranger = restart('machine-b');
  expect(await stranger.checkHealth(() => null)).toMatchObject({
    healthy: false,
    issues: [{ type: 'decryption_failed' }],
  });
  // No file opens under this key, so the write moves the owner's file aside and starts a new store
  // in its place.
  await stranger.setLlmApiKey('other', 'sk-other');

  // The primary now belongs to machine-b, so the owner recovers its own store from the backup, and
  // the two files swap roles. The read under machine-b two lines further down swaps them back the
  // same way.
  const owner = restart();
  expect(await owner.getLlmApiKey('work')).toBe(SECRET);
  expect(await owner.checkHealth(() => null)).toEqual({ healthy: true, issues: [] });
  expect(await restart('machine-b').getLlmApiKey('other')).toBe('sk-other');

  await owner.resetStore();
  expect(readdirSync(dir)).toEqual([]);
});

// 91 bytes fall one short of the minimum size. 92 pass that check and fail at the next one, the
// header.
test.each([
  [Buffer.alloc(91), 'Credential file is too small to contain encrypted credentials.'],
  [Buffer.alloc(92), 'Credential file has an invalid header.'],
])('a damaged file is reported, and set aside by the next write (%#)', async (bytes, message) => {
  const { file, restart } = await storeWithKey();
  writeFileSync(file, bytes);
  const manager = restart();
  expect((await manager.checkHealth(() => null)).issues).toMatchObject([{ type: 'file_corrupted', message }]);
  await manager.setLlmApiKey('work', 'sk-new');
  expect(readFileSync(`${file}.bak`)).toEqual(bytes);
});

test('a file that cannot be read just now is not replaced', async () => {
  needs('files that are closed to their owner');
  const { file, restart } = await storeWithKey();
  const manager = restart();
  chmodSync(file, 0o000);
  await expect(manager.setLlmApiKey('other', 'sk-other')).rejects.toThrow('could not be read');
  // The failed load left nothing in memory, so the same manager reads the file again and finds the
  // old secret.
  chmodSync(file, 0o600);
  expect(await manager.getLlmApiKey('work')).toBe(SECRET);
});

test('a delete or reset that does not reach the disk fails, and can be repeated', async () => {
  needs('files that are closed to their owner');
  const { dir, restart } = await storeWithKey();
  const manager = restart();
  // Registered before the folder is locked, so that a failing assertion cannot leave a folder that
  // resists cleanup.
  onTestFinished(() => chmodSync(dir, 0o700));
  // Mode 0o500 still lets the owner list and read, but not create, rename or remove entries, which
  // both saving and clearing need.
  chmodSync(dir, 0o500);
  await expect(manager.deleteLlmCredentials('work')).rejects.toThrow();
  await expect(manager.resetStore()).rejects.toThrow();
  chmodSync(dir, 0o700);
  await manager.deleteLlmCredentials('work');
  expect(await restart().getLlmApiKey('work')).toBeNull();
});

test('a file under the legacy key is rewritten under the current one', async () => {
  const { file, restart } = await storeWithKey();
  const salt = createSalt();
  const store = {
    version: 1,
    credentials: { 'auth::global': { value: 'jwt' } },
    metadata: { createdAt: 1, updatedAt: 1 },
  } as const;
  writeFileSync(file, encryptStore(store, deriveLegacyKey(salt), salt));
  expect(await restart().getAuth()).toEqual({ value: 'jwt' });
  // The rewrite keeps the salt and the metadata: `updatedAt` is still 1, because changing the key
  // is not a change of content.
  expect(decryptStore(readFileSync(file), deriveCurrentKey('machine-a', salt))).toEqual(store);
});

test("removing a workspace takes its source and MCP secrets and nobody else's", async () => {
  const manager = (await storeWithKey()).restart();
  const mcp = {
    type: 'custom_mcp_oauth',
    customMcpScope: 'workspace',
    serverKey: 'git',
    slot: 'oauth',
  } as const;
  // The MCP ids carry no `workspaceId` here. Listing rebuilds ids from the account text, and the
  // workspace is found there.
  const ids: CredentialId[] = [
    { type: 'source_oauth', workspaceId: 'w1', sourceId: 's' },
    { ...mcp, customMcpScopeId: 'w1' },
    { ...mcp, customMcpScopeId: 'w2' },
  ];
  for (const id of ids) await manager.set(id, { value: 'x' });
  await manager.deleteWorkspaceCredentials('w1');
  expect((await manager.list()).map(credentialIdToAccount)).toEqual([
    'llm_api_key::work',
    'custom_mcp_oauth::workspace::w2::git::oauth',
  ]);
});

test('the health check names a default connection without credentials', async () => {
  const manager = (await storeWithKey()).restart();
  const { issues } = await manager.checkHealth(() => ({ slug: 'home', name: 'Home', authType: 'api_key' }));
  expect(issues).toEqual([
    { type: 'no_default_credentials', message: 'No credentials found for default connection "Home".' },
  ]);
});

// In order: no second part, an unknown type, one part too many, a scope that is neither global nor
// workspace, and an empty slot.
test.each([
  'auth',
  'nope::global',
  'llm_oauth::a::b',
  'custom_mcp_basic::team::x::y::z',
  'custom_mcp_basic::global::x::y::',
])('the account key %j is malformed', (key) => expect(accountToCredentialId(key)).toBeNull());

test.each([
  ['darwin', '  "IOPlatformUUID" = "AB-12"\n', 'AB-12'],
  ['win32', '\r\n    MachineGuid    REG_SZ    cd-34\r\n', 'cd-34'],
  ['linux', 'ef56\n', 'ef56'],
  ['linux', '', null],
] as const)('reads the hardware id on %s from %j', (platform, output, id) => {
  // The same text answers both the command and the file read, so the table need not say which
  // source a platform uses.
  expect(lookupHardwareMachineId({ platform, run: () => output, readFile: () => output })).toBe(id);
});
