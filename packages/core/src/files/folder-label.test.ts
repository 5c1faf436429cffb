/*
 * Checks which folders are shown for a file inside the home folder, outside it, on a Windows drive
 * or share, in a chat's folder, and for a relative path.
 */
import { expect, test } from 'vitest';
import { folderLabel } from './folder-label';

// In the first case five folders remain after the home, so "Documents" drops out and the nearest
// four stay.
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
  expect(folderLabel(path, homeDir)).toBe(label);
});
