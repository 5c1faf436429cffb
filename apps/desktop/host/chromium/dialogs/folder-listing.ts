/*
 * Answers the file picker's questions about the disk: what a path is, what a folder holds, and
 * where to begin. Typed paths and default paths both pass through resolveTyped, so they follow the
 * same rules.
 */
import { readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import type { FolderListing } from '@ostral/contract/host-dialog';

const byName = new Intl.Collator(undefined, { numeric: true }).compare;

export async function kindOf(path: string): Promise<'file' | 'folder' | 'new'> {
  const status = await stat(path).catch(() => undefined);
  // Whatever makes stat fail gives 'new', not only a missing path.
  if (!status) return 'new';
  return status.isDirectory() ? 'folder' : 'file';
}

/** A name, a relative or an absolute path as typed into the picker while it shows `folder`. */
export function resolveTyped(folder: string, typed: string): string {
  // A leading ~ counts as the home folder only when alone or before a slash: "~/a" is expanded,
  // "~a" remains a plain name. An absolute path replaces the folder.
  return resolve(folder, typed.replace(/^~(?=$|[/\\])/, homedir));
}

export async function listFolder(folder: string): Promise<FolderListing> {
  const entries = await Promise.all(
    (await readdir(folder, { withFileTypes: true })).map(async (entry) => {
      const path = join(folder, entry.name);
      // A symbolic link's entry does not say what it points to, so kindOf follows it.
      const isFolder = entry.isSymbolicLink() ? (await kindOf(path)) === 'folder' : entry.isDirectory();
      return { name: entry.name, path, isFolder };
    }),
  );
  // Folders come first, then names with numbers by value: "file2" before "file10".
  entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || byName(a.name, b.name));
  // A root is its own dirname, and so has no parent.
  return { folder, parent: dirname(folder) === folder ? null : dirname(folder), entries };
}

/** Where a picker starts, and the name that it proposes. */
export async function startingPoint(defaultPath = ''): Promise<{ folder: string; name: string }> {
  const path = resolveTyped(homedir(), defaultPath);
  if ((await kindOf(path)) === 'folder') return { folder: path, name: '' };
  // If the parent folder is missing too, the picker starts at home but still proposes the name.
  const folder = (await kindOf(dirname(path))) === 'folder' ? dirname(path) : homedir();
  return { folder, name: basename(path) };
}
