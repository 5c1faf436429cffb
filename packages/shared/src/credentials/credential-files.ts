import { existsSync, readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { getConfigDir } from '../config/config-dir';
import { renameFileSync } from '../files/rename-file';

export function getCredentialsFile(): string {
  return join(getConfigDir(), 'credentials.enc');
}

/** The backup ("….bak") and the files set aside after it ("….bak.<time>"), newest first. */
export function listBackupFiles(primary: string): string[] {
  const dir = dirname(primary);
  if (!existsSync(dir)) return [];
  const backup = `${basename(primary)}.bak`;
  return readdirSync(dir)
    .filter((name) => name === backup || name.startsWith(`${backup}.`))
    .sort()
    .reverse()
    .map((name) => join(dir, name));
}

/** Moves the primary file out of the way without replacing an earlier backup. Returns its new path. */
export function setAside(primary: string): string {
  let target = `${primary}.bak`;
  for (let stamp = Date.now(); existsSync(target); stamp++) target = `${primary}.bak.${stamp}`;
  renameFileSync(primary, target);
  return target;
}
