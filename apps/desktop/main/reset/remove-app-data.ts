import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { deleteFolder } from '@ostral/shared/files/delete-folder';

/** Named one by one, since the configuration folder can be pointed at a folder that holds other things too. */
const APP_DATA = [
  'auth-failed.json',
  'backend',
  'chrome-profile',
  'config.json',
  'credentials.enc',
  'draft-files',
  'drafts.json',
  'edited-cards.json',
  'mcp.json',
  'migration-upload-state.json',
  'preferences.json',
  'sdk-config',
  'sync-to-web-state.json',
  'task-choices.json',
  'task-sweep-summaries.json',
  'theme.json',
  'unrecorded-sends.json',
  'window-state.json',
  'workspaces',
];

/** A workspace kept elsewhere may be a folder of the user's own, so only what the application put there goes. */
const WORKSPACE_DATA = ['config.json', 'former-versions', 'opened-attachments', 'sessions', 'table-files'];

/** Copies that were set aside or backed up carry the name, a dot and a suffix. */
function isAppData(entry: string): boolean {
  return APP_DATA.some((name) => entry === name || (name.includes('.') && entry.startsWith(`${name}.`)));
}

/** Deletes workspaces, credentials, preferences and sessions. Answers the paths that could not be deleted. */
export async function removeAppData(configDir: string, workspaceRoots: readonly string[]): Promise<string[]> {
  const paths = [
    ...workspaceRoots.flatMap((root) => WORKSPACE_DATA.map((name) => join(root, name))),
    ...(await readdir(configDir)).filter(isAppData).map((name) => join(configDir, name)),
  ];
  const left: string[] = [];
  for (const path of paths) await deleteFolder(path).catch(() => left.push(path));
  return left;
}
