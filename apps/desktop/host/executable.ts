import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename } from 'node:path';

const MAX_SCRIPT_BYTES = 20_000;

export function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** What "/snap/bin" holds are links to the one program that starts snaps. Ubuntu's "chromium-browser" is a script. */
function isSnap(path: string): boolean {
  if (basename(realpathSync(path)) === 'snap') return true;
  return statSync(path).size < MAX_SCRIPT_BYTES && readFileSync(path, 'utf8').includes('/snap/bin/');
}

/** A snap may not use the hidden folders of the home, where the browsers' profiles are. */
export const isUsableBrowser = (path: string) => isExecutable(path) && !isSnap(path);
