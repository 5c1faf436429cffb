import { readFileSync } from 'node:fs';

/** For a short text that one can do without: empty where the file is missing or cannot be read. */
export function readTextIfAny(path: string): string {
  try {
    return readFileSync(path, 'utf8').trim();
  } catch {
    return '';
  }
}
