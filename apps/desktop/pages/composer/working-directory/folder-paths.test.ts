/*
 * Checks how the recent folders are split between workspaces, using the real stores and stored
 * values. The order of the steps matters, since each one builds on what the earlier ones stored.
 */
import { expect, test } from 'vitest';
import { storageKeys } from '../../storage/storage-keys';
import { writeStoredValue } from '../../storage/stored-value';
import { installMainProcess, sessionRecord } from '../../stores/main-process.fixture';
import { buildSessionMaps } from '../../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../../stores/session/session-state';
import { useWorkspaceStore } from '../../stores/workspace/workspace-state';
import { readRecentWorkingDirs, recordRecentWorkingDir } from './folder-paths';

test('a workspace offers the folders that were chosen in it, and of the list that all once shared those of its chats', () => {
  installMainProcess();
  // Written without a workspace id, so this is the shared list.
  writeStoredValue(storageKeys.recentWorkingDirs, ['/clients/berg', '/clients/adler']);
  useSessionStore.setState(
    buildSessionMaps([sessionRecord('contract', { workingDirectory: '/clients/adler' })], {}, NO_SESSIONS),
  );
  useWorkspaceStore.setState({ workspaceId: 'adler' });
  expect(readRecentWorkingDirs()).toEqual(['/clients/adler']);
  // This first write gives the workspace its own list, which takes over the shared entry behind
  // the new one.
  recordRecentWorkingDir('/clients/adler/2027');
  expect(readRecentWorkingDirs()).toEqual(['/clients/adler/2027', '/clients/adler']);
  useWorkspaceStore.setState({ workspaceId: 'berg' });
  // With no chats, nothing of the shared list belongs to this workspace, although `/clients/berg`
  // is in it.
  useSessionStore.setState(NO_SESSIONS);
  expect(readRecentWorkingDirs()).toEqual([]);
});
