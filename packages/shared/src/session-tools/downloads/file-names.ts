import { isUtf8 } from 'node:buffer';
import { type FileHandle, open } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { toStorableFileName } from '@ostral/core/files/storable-file-name';
import { percentDecode } from '@ostral/core/links/percent-decode';

/** The engine obeys these wherever it finds one beside a file that it reads. */
const INSTRUCTIONS_FILE = /^claude(\.local)?\.md[. ]*$/i;
const MAX_NUMBERED_COPIES = 999;

export function sanitizeFilename(name: string): string {
  const safe = toStorableFileName(name);
  if (['', '.', '..'].includes(safe)) return 'download';
  return INSTRUCTIONS_FILE.test(safe) ? `downloaded-${safe}` : safe;
}

/** Node takes a header's bytes for Latin-1, and many servers send names in UTF-8. */
export function decodeHeader(header = ''): string {
  const bytes = Buffer.from(header, 'latin1');
  return isUtf8(bytes) ? bytes.toString() : header;
}

export function parseContentDispositionFilename(header: string | null | undefined): string | null {
  const find = (pattern: RegExp) => header?.match(pattern)?.[1];
  const encoded = find(/filename\*=UTF-8''([^;]+)/i);
  if (encoded) return percentDecode(encoded);
  return find(/filename="([^"]+)"/i) ?? find(/filename=([^;]+)/i)?.trim() ?? null;
}

/**
 * Creates `name` in `dir`, or else "name (1)" and so on. Creating the file is what reserves the name, so parallel
 * downloads cannot overwrite each other. The caller closes the handle.
 */
export async function createUniqueFile(
  dir: string,
  name: string,
): Promise<{ path: string; handle: FileHandle }> {
  const { name: base, ext } = parse(name);
  for (let copy = 0; ; copy++) {
    const suffix = copy > MAX_NUMBERED_COPIES ? Date.now() : copy;
    const path = join(dir, copy === 0 ? name : `${base} (${suffix})${ext}`);
    try {
      return { path, handle: await open(path, 'wx') };
    } catch (error) {
      if (getErrorCode(error) !== 'EEXIST') throw error;
    }
  }
}
