import { existsSync, readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

const readingOf = (name: string) => name.normalize('NFC').replace(/\s/g, ' ');

function listNames(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

/**
 * The path as the disk has it, whose names only read like those given: what comes from a Mac has "ü" as "u" and a mark, and
 * a narrow space before the "PM" of a screenshot, where a model writes the usual signs.
 */
export function findByReading(path: string): string {
  const parent = dirname(path);
  if (parent === path || existsSync(path)) return path;
  const folder = findByReading(parent);
  const name = basename(path);
  const reading = readingOf(name);
  const isPlain = /^[!-~]*$/.test(name);
  const found = isPlain ? undefined : listNames(folder).find((each) => readingOf(each) === reading);
  return join(folder, found ?? name);
}
