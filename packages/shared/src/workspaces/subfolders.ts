import { readdirSync } from 'node:fs';

/** The names of the real subfolders (links are left out); none when the folder cannot be listed. */
export function listSubfolders(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .map((entry) => entry.name);
  } catch {
    return [];
  }
}
