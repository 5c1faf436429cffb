import { rm } from 'node:fs/promises';
import { setTimeout as delay } from 'node:timers/promises';

const PATIENCE_MS = 60_000;

/** Windows keeps a folder while a program works in it, so this waits for those that have just been told to end. */
export async function removeFolder(path: string): Promise<void> {
  for (const since = Date.now(); ; await delay(100)) {
    try {
      return await rm(path, { recursive: true, force: true });
    } catch (error) {
      if (Date.now() - since > PATIENCE_MS) throw error;
    }
  }
}
