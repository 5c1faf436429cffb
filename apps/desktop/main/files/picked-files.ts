/*
 * Remembers the files chosen by the user under random handles, so that a page can refer to one
 * without naming its path. The table lives in memory and is shared by all callers in the process.
 */
import { randomUUID } from 'node:crypto';
import { realpath, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { PickedFile } from '@ostral/contract/local-files';

/**
 * With this many handles held, the next pick drops the oldest one.
 */
const MAX_TRACKED_PICKS = 4096;

/** Real paths by handle, oldest first. A handle proves that the user chose the file, wherever it lies. */
const picks = new Map<string, string>();

export function registerPickedFile(path: string): string {
  const handle = randomUUID();
  picks.set(handle, path);
  // A Map iterates in the order of insertion, so the first keys are the oldest, and the new handle
  // comes last.
  for (const oldest of picks.keys()) {
    if (picks.size <= MAX_TRACKED_PICKS) break;
    picks.delete(oldest);
  }
  return handle;
}

/**
 * Looking a handle up does not use it up. An unknown or dropped one gives undefined.
 */
export function resolvePickedFile(handle: string): string | undefined {
  return picks.get(handle);
}

export function toPickedFiles(paths: readonly string[]): Promise<PickedFile[]> {
  return Promise.all(
    paths.map(async (chosen) => {
      // If the path cannot be resolved, the chosen one is kept, and a failed stat gives size 0, so
      // one bad file does not reject the whole selection.
      const path = await realpath(chosen).catch(() => chosen);
      const stats = await stat(path).catch(() => undefined);
      return { handle: registerPickedFile(path), filename: basename(path), sizeBytes: stats?.size ?? 0 };
    }),
  );
}
