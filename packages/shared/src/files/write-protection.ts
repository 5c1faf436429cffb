import { accessSync, constants, existsSync } from 'node:fs';

/** For whatever puts a new file in the place of an old one, which the system allows all the same. */
export function isWriteProtected(path: string): boolean {
  if (!existsSync(path)) return false;
  try {
    accessSync(path, constants.W_OK);
    return false;
  } catch {
    return true;
  }
}
