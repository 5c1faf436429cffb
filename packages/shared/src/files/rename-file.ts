import { renameSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { whenReleased, whenReleasedSync } from './when-released';

/** Moves a file or a folder as soon as other programs let it. A file that was in its place is replaced. */
export function renameFile(from: string, to: string): Promise<void> {
  return whenReleased(() => rename(from, to));
}

export function renameFileSync(from: string, to: string): void {
  whenReleasedSync(() => renameSync(from, to));
}
