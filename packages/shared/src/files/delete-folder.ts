import { rm } from 'node:fs/promises';
import { whenReleased } from './when-released';

/** An agent engine that was ended has two seconds to exit, and a busy machine takes longer to end what it had started. */
const PATIENCE_MS = 10_000;

/** Deletes a folder and all that it holds, as soon as the programs that were just ended have left it. */
export function deleteFolder(path: string): Promise<void> {
  // The retries of `rm` itself multiply with the depth of what it cannot delete, up to many minutes.
  return whenReleased(() => rm(path, { recursive: true, force: true }), PATIENCE_MS);
}
