import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import { mainLog } from '../logging/logger';
import { getWorkspaceConnectorsPath } from '../workspaces/workspace-paths';
import { readSettingsFile } from './settings-file';

const PERMISSIONS_FILE = 'permissions.json';

export const PermissionsConfigSchema = z.object({
  version: z.string().optional(),
  disallowedTools: z.array(z.string()).optional(),
});

/** The texts in the list of a file that a slip of the hand has left as no JSON. */
function findToolNames(filePath: string): string[] {
  const text = readFileSync(filePath, 'utf8');
  const [, list = ''] = /"disallowedTools"\s*:([^\]}]*)/.exec(text) ?? [];
  return [...list.matchAll(/"([^"\n]+)"/g)].map(([, name = '']) => name);
}

/** A mistake elsewhere in the file must not unblock tools, so every name that can be read counts. */
export function loadBlockedToolNamesFromFile(filePath: string): string[] {
  if (!existsSync(filePath)) return [];
  const content = readSettingsFile(filePath);
  if (!PermissionsConfigSchema.safeParse(content).success) {
    mainLog.warn(
      `[permissions] ${filePath} is not a valid permissions file; only the tool names that can be read from it are blocked`,
    );
  }
  if (!content) return findToolNames(filePath);
  return [content.disallowedTools].flat().filter((name) => typeof name === 'string');
}

/** The names blocked by the permissions file of each subfolder, in name order. */
export function collectBlockedToolNamesFromDirectory(folder: string): string[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder)
    .sort()
    .flatMap((name) => loadBlockedToolNamesFromFile(join(folder, name, PERMISSIONS_FILE)));
}

/** The tools that no session of the workspace may use. */
export function loadAggregatedBlockedToolNames(workspaceRoot: string): string[] {
  return [
    ...new Set([
      ...loadBlockedToolNamesFromFile(join(workspaceRoot, PERMISSIONS_FILE)),
      ...collectBlockedToolNamesFromDirectory(getWorkspaceConnectorsPath(workspaceRoot)),
      // The older name of the connectors folder.
      ...collectBlockedToolNamesFromDirectory(join(workspaceRoot, 'sources')),
    ]),
  ];
}
