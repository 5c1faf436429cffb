/*
 * Tests loading, migrating, repairing and saving the configuration against real files in a fresh
 * home for each test. The helpers build their paths from the configuration folder at the moment of
 * the call, so a path made before the environment is changed points to the former folder and one
 * made after it to the new. Several tests save a setting first, because only a save records in
 * "savedIn" which folder the workspace paths belong to.
 */
import { cpSync, existsSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { keptMode } from '@ostral/testkit/kept-mode';
import { linkFolder } from '@ostral/testkit/link-folder';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test, vi } from 'vitest';
import { loadWorkspaceConfig } from '../workspaces/workspace-config';
import { getConfigDir } from './config-dir';
import { loadStoredConfig, saveConfig, withConfig } from './config-file';
import {
  connection,
  inConfigDir,
  put,
  putConfig,
  read,
  setAsideCopies,
  useFreshConfigFolder,
  workspaceEntry,
} from './config-folder.fixture';
import { getLlmConnections } from './llm-connections';
import { setSetting } from './settings';

useFreshConfigFolder();

test('the folder follows the environment', () => {
  // An empty variable counts as unset, so the development folder is used.
  vi.stubEnv('OSTRAL_CONFIG_DIR', '');
  vi.stubEnv('OSTRAL_DEV', '1');
  expect(getConfigDir()).toBe(join(homedir(), '.ostral-dev'));
  // A relative folder comes back absolute, and it wins over the development folder although that
  // variable is still set.
  vi.stubEnv('OSTRAL_CONFIG_DIR', 'elsewhere');
  expect(getConfigDir()).toBe(resolve('elsewhere'));
});

test('without a file nothing is changed or created', () => {
  // The callback's "called" must not come back: without a configuration it is not run at all.
  expect(withConfig(() => 'called')).toBeNull();
  expect(existsSync(getConfigDir())).toBe(false);
});

// In turn: broken JSON, no workspace list, no object, and a list of the wrong type.
test.each(['{ "workspaces": [], }', '{}', 'null', '{"workspaces":"a"}'])(
  'the unusable file %s is left alone by a load and set aside by a save',
  (text) => {
    put('config.json', text);
    expect(loadStoredConfig()).toBeNull();
    expect(read('config.json')).toBe(text);

    // Only a save replaces the file, so only then is a copy of the old text needed.
    saveConfig({ workspaces: [], defaultWorkspaceId: null });
    expect(setAsideCopies('config.json')).toEqual([text]);
    expect(loadStoredConfig()).not.toBeNull();
  },
);

test('a folder that the user made is closed to other users', () => {
  mkdirSync(getConfigDir(), { mode: 0o755 });
  saveConfig({ workspaces: [], defaultWorkspaceId: null });
  expect(statSync(getConfigDir()).mode & 0o777).toBe(keptMode(0o700));
});

// The connection "a" loses its bad models and takes its slug as name, while "misdirected" is
// dropped whole, since its address cannot be read.
test('malformed parts read as absent, and the next save keeps a copy of them', () => {
  const good = workspaceEntry('a');
  const file = {
    workspaces: [null, { id: 'lost' }, good],
    defaultWorkspaceId: 'a',
    llmConnections: [
      null,
      connection('a', { name: undefined, models: ['m', null, { id: 5 }] as string[] }),
      { ...connection('misdirected'), baseUrl: ['https://example.com'] },
    ],
    heartbeatSessionIds: 'x',
    future: null,
  };
  put('config.json', file);
  expect(loadStoredConfig()).toMatchObject({
    workspaces: [good],
    llmConnections: [{ slug: 'a', name: 'a', models: ['m'] }],
    heartbeatSessionIds: undefined,
  });

  // Two saves leave one copy: the first writes a file that is whole, so the second has nothing to
  // set aside.
  for (const zoomLevel of [1, 2]) setSetting('zoomLevel', zoomLevel);
  expect(setAsideCopies('config.json').map((text) => JSON.parse(text))).toEqual([
    JSON.parse(JSON.stringify(file)),
  ]);
  // A connection list of the wrong type reads as no connections, and the rest of the file still
  // loads.
  put('config.json', { ...file, llmConnections: 'a' });
  expect(getLlmConnections()).toEqual([]);
});

// The text starts with a byte order mark, which must not make the file unreadable.
test('an older file is migrated and written back with portable paths and its unknown keys', () => {
  const workspaces = [workspaceEntry('a', '~/a'), workspaceEntry('b', '~/b')];
  put(
    'config.json',
    `\uFEFF${JSON.stringify({ workspaces, activeWorkspaceId: 'b', onboardingStep: 'intake', future: 1 })}`,
  );

  expect(loadStoredConfig()?.workspaces[0]?.rootPath).toBe(join(homedir(), 'a'));
  // In memory the paths are absolute, in the file they start with "~". The former active workspace
  // has become the default.
  expect(JSON.parse(read('config.json'))).toEqual({
    workspaces,
    defaultWorkspaceId: 'b',
    onboardingStep: 'persona',
    future: 1,
    savedIn: '~/.ostral',
  });
});

// Both load as "a", but only a default that names a missing workspace is written back. A stored
// null is no reason to touch the file.
test.each([
  ['gone', 'a'],
  [null, null],
])('the default %j falls to the first entry and is stored as %j', (defaultWorkspaceId, stored) => {
  putConfig({ workspaces: [workspaceEntry('a')], defaultWorkspaceId });
  expect(loadStoredConfig()?.defaultWorkspaceId).toBe('a');
  expect(JSON.parse(read('config.json')).defaultWorkspaceId).toBe(stored);
});

test("a lost folder comes back under the entry's id, whatever becomes of the other folders", () => {
  // A folder cannot be made below a plain file, so repairing "a" fails. Its entry must stay, and
  // "b" must still be repaired.
  put('a-file', '');
  const lost = workspaceEntry('b');
  putConfig({ workspaces: [workspaceEntry('a', inConfigDir('a-file', 'below')), lost] });

  expect(loadStoredConfig()?.workspaces).toHaveLength(2);
  expect(loadWorkspaceConfig(lost.rootPath)?.id).toBe('b');
});

test('workspaces go along with a configuration folder that is moved or copied, but for one kept elsewhere', () => {
  const [moved, elsewhere] = [
    workspaceEntry('a'),
    workspaceEntry('b', join(tempDir(), 'workspaces', 'folder-b')),
  ];
  putConfig({ workspaces: [moved, elsewhere] });
  setSetting('zoomLevel', 1);
  // A decoy with the same id inside the configuration folder. The entry must go on pointing to the
  // outside folder.
  cpSync(elsewhere.rootPath, workspaceEntry('b').rootPath, { recursive: true });
  const former = getConfigDir();
  const copy = tempDir();
  cpSync(former, copy, { recursive: true });
  vi.stubEnv('OSTRAL_CONFIG_DIR', copy);
  const roots = () => loadStoredConfig()?.workspaces.map(({ rootPath }) => rootPath);
  const expected = [inConfigDir('workspaces', 'folder-a'), elsewhere.rootPath];
  expect(roots()).toEqual(expected);
  // The answer must be the same whether the former folder still exists (a copy) or not (a move),
  // and loading must not make it anew.
  rmSync(former, { recursive: true });
  expect(roots()).toEqual(expected);
  expect(existsSync(former)).toBe(false);
});

test('a linked workspace, and one whose files are yet to arrive, go along too', () => {
  const [linked, late] = [workspaceEntry('a'), workspaceEntry('b')];
  putConfig({ workspaces: [linked, late] });
  setSetting('zoomLevel', 1);
  const target = join(tempDir(), 'acme');
  renameSync(linked.rootPath, target);
  // The workspace's real files now lie outside, but its entry names the link, which moves with the
  // folder.
  linkFolder(target, linked.rootPath);
  // With no files at the new place and no other folder with its id, the entry still gets its path
  // below the moved folder.
  rmSync(late.rootPath, { recursive: true });
  const former = getConfigDir();
  const moved = join(tempDir(), 'moved');
  renameSync(former, moved);
  vi.stubEnv('OSTRAL_CONFIG_DIR', moved);
  expect(loadStoredConfig()?.workspaces).toMatchObject([workspaceEntry('a'), workspaceEntry('b')]);
  expect(existsSync(former)).toBe(false);
});

test('a workspace on an unplugged disk is not taken for an old copy of it', () => {
  const disk = join(tempDir(), 'disk');
  const entry = workspaceEntry('a', join(disk, 'workspaces', 'folder-a'));
  putConfig({ workspaces: [entry] });
  setSetting('zoomLevel', 1);
  // The copy carries the same id and is intact, yet it must not be taken: the entry's path was
  // never inside the configuration folder.
  cpSync(entry.rootPath, workspaceEntry('a').rootPath, { recursive: true });
  rmSync(disk, { recursive: true });
  // So that nothing can be made there.
  writeFileSync(disk, '');
  expect(loadStoredConfig()?.workspaces).toMatchObject([entry]);
});

test('a workspace whose folder was renamed by hand is found again, and the old folder not made anew', () => {
  const { rootPath } = workspaceEntry('a');
  putConfig({ workspaces: [workspaceEntry('a'), workspaceEntry('b')] });
  // This load creates both workspace folders, which the steps below copy and rename.
  loadStoredConfig();
  cpSync(rootPath, inConfigDir('workspaces', 'a-backup'), { recursive: true });
  // Gives the original more content than the backup. Both carry the id "a", and the fuller one is
  // to be chosen.
  mkdirSync(join(rootPath, 'sessions', 'newer'));
  const renamed = inConfigDir('workspaces', 'acme');
  renameSync(rootPath, renamed);
  expect(loadStoredConfig()?.workspaces.map((entry) => entry.rootPath)).toEqual([
    renamed,
    workspaceEntry('b').rootPath,
  ]);
  expect(existsSync(rootPath)).toBe(false);
});
