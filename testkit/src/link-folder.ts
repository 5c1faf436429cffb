import { symlinkSync } from 'node:fs';

/** Puts a link to a folder at `path`. On Windows few users may make one, but everybody a junction. */
export function linkFolder(folder: string, path: string): void {
  try {
    symlinkSync(folder, path, 'dir');
  } catch {
    symlinkSync(folder, path, 'junction');
  }
}
