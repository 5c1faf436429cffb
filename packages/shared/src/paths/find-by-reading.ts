import { readdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { percentDecode } from '@ostral/core/links/percent-decode';

const readingOf = (name: string) => percentDecode(name).normalize('NFC').replace(/\s/g, ' ');

/** A server out of reach does not say so, and takes half a minute for each further look. */
const isMissing = (path: string) =>
  stat(path).then(
    () => false,
    (error) => getErrorCode(error) === 'ENOENT',
  );

/**
 * The path as the disk has it, whose names only read like those given: what comes from a Mac has "ü" as "u" and a mark, and
 * a narrow space before the "PM" of a screenshot, where a model writes the usual signs. What comes from the web can
 * have "%C3%BC" for the letter that a link names.
 */
export async function findByReading(path: string): Promise<string> {
  const parent = dirname(path);
  if (parent === path || !(await isMissing(path))) return path;
  const folder = await findByReading(parent);
  const name = basename(path);
  const reading = readingOf(name);
  const isPlain = /^[!-~]*$/.test(name);
  const names = isPlain ? [] : await readdir(folder).catch(() => []);
  return join(folder, names.find((each) => readingOf(each) === reading) ?? name);
}
