import { renameSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { whenReleased, whenReleasedSync } from './when-released';

const PATIENCE_MS = 2000;

/** Moves a file or a folder as soon as other programs let it. A file that was in its place is replaced. */
export function renameFile(from: string, to: string): Promise<void> {
  return whenReleased(() => rename(from, to), PATIENCE_MS);
}

export function renameFileSync(from: string, to: string): void {
  whenReleasedSync(() => renameSync(from, to), PATIENCE_MS);
}
