import { chmodSync, existsSync, mkdirSync, readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createWorkspaceAtPath } from '../workspaces/workspace-folders';
import { inConfigDir, put, putConfig, useFreshConfigFolder, workspaceEntry } from './config-folder.fixture';
import { getHeartbeatSessionId } from './heartbeat-session-ids';
import { removeWorkspace } from './remove-workspace';
import { ensureBackendWorkspacesLocal, syncWorkspaces } from './workspace-sync';
import {
  addWorkspace,
  getDefaultWorkspace,
  getWorkspaceByNameOrId,
  getWorkspaces,
  switchWorkspaceAtomic,
} from './workspaces';

useFreshConfigFolder();

const folder = (name: string) => inConfigDir('workspaces', name);
const listed = () => Object.fromEntries(getWorkspaces().map(({ id, rootPath }) => [id, rootPath]));

test('adds, finds and switches workspaces', async () => {
  putConfig();
  const first = addWorkspace(workspaceEntry('a'));
  addWorkspace(workspaceEntry('b'));
  expect(addWorkspace(workspaceEntry('other', first.rootPath))).toEqual({ ...first, name: 'Name other' });
  expect(getWorkspaceByNameOrId('NAME B')?.id).toBe('b');
  expect(getDefaultWorkspace()?.id).toBe('a');

  expect(await switchWorkspaceAtomic('b', async (root) => root)).toMatchObject({
    session: folder('folder-b'),
  });
  expect(getDefaultWorkspace()?.id).toBe('b');
});

test("follows the backend's list, but not an empty one", () => {
  putConfig({
    workspaces: [workspaceEntry('dropped'), workspaceEntry('kept')],
    defaultWorkspaceId: 'dropped',
  });
  createWorkspaceAtPath(folder('old-name'), 'Old', undefined, 'on-disk');
  ensureBackendWorkspacesLocal([]);
  expect(getWorkspaces()).toHaveLength(2);

  ensureBackendWorkspacesLocal(['twin-1', 'twin-2', 'on-disk', 'kept'].map((id) => ({ id, name: 'Team' })));
  expect(listed()).toEqual({
    kept: folder('folder-kept'),
    'twin-1': folder('team'),
    'twin-2': folder('team-2'),
    'on-disk': folder('old-name'),
  });
  expect(getDefaultWorkspace()?.id).toBe('kept');
});

test('an entry whose folder is merged into a fuller duplicate follows it', () => {
  putConfig({ workspaces: [workspaceEntry('a')] });
  createWorkspaceAtPath(folder('fuller'), 'A', undefined, 'a');
  put('workspaces/fuller/sessions/s1/session.ostral.json', { id: 's1' });

  ensureBackendWorkspacesLocal([
    { id: 'a', name: 'A' },
    { id: 'b', name: 'B' },
  ]);
  expect(listed().a).toBe(folder('fuller'));
});

test('adopts folders found on disk once', () => {
  putConfig();
  createWorkspaceAtPath(folder('found'), 'Found', undefined, 'f');
  syncWorkspaces();
  syncWorkspaces();
  expect(getWorkspaces().map(({ id }) => id)).toEqual(['f']);
});

test('removal deletes only below the workspaces folder, whatever the id', async () => {
  const outside = join(homedir(), 'mine');
  putConfig({ workspaces: [workspaceEntry('a'), workspaceEntry('..', outside), workspaceEntry('c')] });
  for (const id of ['a', 'c']) put(`memory/heartbeat-${id}.md`, 'Owes Bo a reply.');

  expect([await removeWorkspace('a'), await removeWorkspace('..'), await removeWorkspace('x')]).toEqual([
    true,
    true,
    false,
  ]);
  expect([folder('folder-a'), outside, folder('folder-c')].map((path) => existsSync(path))).toEqual([
    false,
    true,
    true,
  ]);
  expect(readdirSync(inConfigDir('memory'))).toEqual(['heartbeat-c.md']);
  expect(getDefaultWorkspace()?.id).toBe('c');
});

test.skipIf(process.platform === 'win32' || process.getuid?.() === 0)(
  'a removal that cannot delete everything says what stays',
  async () => {
    putConfig({ workspaces: [workspaceEntry('a')] });
    const stuck = folder('folder-a');
    mkdirSync(join(stuck, 'sessions/s'), { recursive: true });
    chmodSync(join(stuck, 'sessions'), 0o500);
    onTestFinished(() => chmodSync(join(stuck, 'sessions'), 0o700));
    await expect(removeWorkspace('a')).rejects.toThrow(stuck);
    expect(getWorkspaces()).toEqual([]);
  },
);

test('the single heartbeat session of an older file goes to the first workspace', () => {
  putConfig({ workspaces: [workspaceEntry('a'), workspaceEntry('b')], heartbeatSessionId: 's' });
  expect([getHeartbeatSessionId('b'), getHeartbeatSessionId('a')]).toEqual([undefined, 's']);
});
