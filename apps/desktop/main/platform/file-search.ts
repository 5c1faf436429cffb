/*
 * Searches a folder tree for entries whose relative path matches a typed query. The walk goes
 * level by level: each round lists all folders of one depth at once, keeps the matches and takes
 * the folders it found as the next level. It ends when no folder is left or the limit is reached.
 * Sorting comes last, so the limit favours shallow entries, whatever their type.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { FileSearchResult } from '@ostral/contract/local-files';
import { namePattern } from '@ostral/core/text/typed-pattern';
import { ipcLog } from '@ostral/shared/logging/logger';

const MAX_RESULTS = 50;
const SKIPPED_NAMES = new Set(['node_modules', 'dist', 'build', '__pycache__', 'vendor', 'coverage', 'out']);

async function listFolder(basePath: string, folder: string): Promise<FileSearchResult[]> {
  // A folder that cannot be read counts as empty, so that it does not fail the whole search.
  const entries = await readdir(join(basePath, folder), { withFileTypes: true }).catch(() => []);
  return entries
    .filter(({ name }) => !name.startsWith('.') && !SKIPPED_NAMES.has(name))
    .map((entry) => {
      const relativePath = folder ? `${folder}/${entry.name}` : entry.name;
      return {
        name: entry.name,
        path: join(basePath, relativePath),
        type: entry.isDirectory() ? 'directory' : 'file',
        relativePath,
      };
    });
}

/** The shallowest entries whose path contains the query: folders first, then shorter names first. */
export async function searchFiles(basePath: string, query: string): Promise<FileSearchResult[]> {
  ipcLog.info('[FS_SEARCH] called:', basePath, query);
  const wanted = namePattern(query);
  let results: FileSearchResult[] = [];
  let level = [''];
  while (level.length > 0 && results.length < MAX_RESULTS) {
    const entries = (await Promise.all(level.map((folder) => listFolder(basePath, folder)))).flat();
    results = results
      .concat(entries.filter(({ relativePath }) => wanted.test(relativePath)))
      .slice(0, MAX_RESULTS);
    // Folders are followed whether they match or not. An entry that is a symbolic link does not
    // report itself as a directory, so links are not followed and cannot cause a loop.
    level = entries.filter(({ type }) => type === 'directory').map(({ relativePath }) => relativePath);
  }
  ipcLog.info('[FS_SEARCH] returning', results.length, 'results');
  // A folder against a file gives 0 - 1 = -1 and comes first; name lengths decide only between two
  // of a kind.
  return results.sort(
    (a, b) => Number(a.type === 'file') - Number(b.type === 'file') || a.name.length - b.name.length,
  );
}
