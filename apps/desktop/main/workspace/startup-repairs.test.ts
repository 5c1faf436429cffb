/*
 * Runs the two startup repairs against real folders on disk. One test has two folders claiming the
 * same workspace id, the other has sessions left in a folder that the configuration doesn't list.
 * Both check the resulting folders as well as the configured workspaces.
 */
import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { listLabels, saveLabelConfig } from '@ostral/shared/config/labels';
import { removeWorkspace } from '@ostral/shared/config/remove-workspace';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { setUpWorkspace, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { createWorkspaceAtPath } from '@ostral/shared/workspaces/workspace-folders';
import { getDefaultWorkspacesDir } from '@ostral/shared/workspaces/workspace-paths';
import { expect, test } from 'vitest';
import { recoverOrphanedSessions, repairWorkspacePaths } from './startup-repairs';

test('a workspace without chats keeps its own folder when another claims its id, and takes that with it', async () => {
  const { root } = setUpWorkspace();
  const copy = join(getDefaultWorkspacesDir(), 'a-copy');
  // Claims the same id as the configured workspace, from a second folder.
  createWorkspaceAtPath(copy, 'Sales', {}, 'w1');
  saveLabelConfig(root, { version: 2, labels: [{ id: 'work', name: 'Work', icon: 'star' }] });
  repairWorkspacePaths();
  expect(getWorkspaces().map(({ rootPath }) => listLabels(rootPath))).toMatchObject([[{ id: 'work' }]]);

  const merged = join(getDefaultWorkspacesDir(), '.merged');
  // The losing folder is set aside here, and removing the workspace below empties this place too.
  expect(readdirSync(merged)).toEqual(['a-copy']);
  await removeWorkspace('w1');
  expect(readdirSync(merged)).toEqual([]);
});

test('sessions of a workspace folder that is no longer listed are brought over, once', () => {
  const { root } = setUpWorkspace();
  const orphaned = join(getDefaultWorkspacesDir(), 'old');
  writeFiles(orphaned, {
    'config.json': '{"id":"gone","name":"Old"}',
    'sessions/kept/session.ostral.json': '{}',
    'sessions/deleted/session.ostral.json': '{}',
    'sessions/junk/notes.md': 'not a session',
  });

  // A plain file where the copy's folder must go makes the first attempt at "kept" fail, while
  // "deleted" is brought over.
  writeFiles(root, { 'sessions/kept.tmp': 'in the way of the copy' });
  recoverOrphanedSessions();
  // Stands for the user deleting a recovered session. The second run retries just "kept", so this
  // one must not come back.
  rmSync(join(root, 'sessions/deleted'), { recursive: true });
  recoverOrphanedSessions();
  // By now the recovery is marked complete, so a session that turns up later is ignored.
  writeFiles(orphaned, { 'sessions/later/session.ostral.json': '{}' });
  recoverOrphanedSessions();

  expect(getWorkspaces().map(({ rootPath }) => readdirSync(join(rootPath, 'sessions')))).toEqual([['kept']]);
});
