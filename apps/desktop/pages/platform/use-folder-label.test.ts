/*
 * Checks the short folder label of a file against home folders and paths in the style of both Unix
 * and Windows.
 */
import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useDataStore } from '../stores/data/data-state';
import { useFolderLabel } from './use-folder-label';

// Each row gives the home, the path and the label. "Documents" is left out when further folders
// follow and stays when it is the only one. Outside the home the whole folder path remains without
// its leading separators, and a relative path has no label.
test.each([
  ['/home/eva', '/home/eva/Documents/Clients/Berg/2026/11/Bank.pdf', 'Clients/Berg/2026/11'],
  ['/home/eva', '/home/eva/Documents/Report.xlsx', 'Documents'],
  ['/home/eva', '/Volumes/Office/Report.xlsx', 'Volumes/Office'],
  ['C:\\Users\\eva', 'C:\\Users\\eva\\Clients\\Berg\\2026-11\\Report.xlsx', 'Clients\\Berg\\2026-11'],
  ['C:\\Users\\eva', '\\\\server\\staff\\Berg\\Report.xlsx', 'server\\staff\\Berg'],
  // A chat's folder.
  ['/home/eva', '/home/eva/.ostral/workspaces/work/sessions/chat/data/Report.xlsx', ''],
  ['/home/eva', 'downloads/Report.xlsx', ''],
])('with the home %s, the place of %s is "%s"', (homeDir, path, label) => {
  // The hook takes the home from this store, so it has to be set before the hook is rendered.
  useDataStore.setState({ homeDir });
  expect(renderHook(() => useFolderLabel(path)).result.current).toBe(label);
});
