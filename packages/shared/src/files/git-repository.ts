/*
 * Looks for .git in a folder, then upwards until dirname changes nothing more.
 */
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';

export function isInGitRepository(folder: string): boolean {
  const parent = dirname(folder);
  return existsSync(join(folder, '.git')) || (parent !== folder && isInGitRepository(parent));
}
