import { existsSync, mkdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { firstFreeSlug } from '@ostral/core/workspaces/workspace-slug';
import { renameFileSync } from '../files/rename-file';
import { mergeWorkspaceContent } from './merge-workspace';
import { listSubfolders } from './subfolders';
import { loadWorkspaceConfig } from './workspace-config';
import { workspaceContentScore } from './workspace-folders';
import { getDefaultWorkspacesDir } from './workspace-paths';

/** Has no settings file of its own, so discovery passes it by. */
const MERGED_FOLDER = '.merged';

/** A merge leaves things behind (labels, tables, edits of same-named skills), so the folder is kept. */
function moveOutOfDiscovery(folder: string): void {
  const parent = join(dirname(folder), MERGED_FOLDER);
  mkdirSync(parent, { recursive: true });
  renameFileSync(
    folder,
    join(
      parent,
      firstFreeSlug(basename(folder), (name) => existsSync(join(parent, name))),
    ),
  );
}

/** The folders whose content went into that of the workspace. */
export function listMergedFolders(workspaceId: string): string[] {
  const parent = join(getDefaultWorkspacesDir(), MERGED_FOLDER);
  return listSubfolders(parent)
    .map((name) => join(parent, name))
    .filter((folder) => loadWorkspaceConfig(folder)?.id === workspaceId);
}

/**
 * One folder per workspace id. Where several claim an id, the fullest takes in the others' content; among equals that
 * is the one which the configuration lists.
 */
export function buildDeduplicatedDiskIndex(
  folders: readonly string[],
  workspaces: readonly { rootPath: string }[],
): Map<string, string> {
  const index = new Map<string, string>();
  const listed = (folder: string) => Number(workspaces.some(({ rootPath }) => rootPath === folder));
  for (const [id, claimants] of Map.groupBy(new Set(folders), (folder) => loadWorkspaceConfig(folder)?.id)) {
    if (!id) continue;
    const [winner, ...losers] = claimants.toSorted(
      (a, b) => workspaceContentScore(b) - workspaceContentScore(a) || listed(b) - listed(a),
    );
    if (!winner) continue;
    for (const loser of losers) {
      mergeWorkspaceContent(loser, winner);
      moveOutOfDiscovery(loser);
    }
    index.set(id, winner);
  }
  return index;
}
