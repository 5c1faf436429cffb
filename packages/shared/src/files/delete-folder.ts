import { rm } from 'node:fs/promises';

/** Deletes a folder and all that it holds, as soon as the processes that were just ended have left it. */
export function deleteFolder(path: string): Promise<void> {
  // In all, some five seconds. An engine has two to exit, and Windows keeps the folder that it works in until then.
  return rm(path, { recursive: true, force: true, maxRetries: 10 });
}
