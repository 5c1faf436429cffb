import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { extname, join, parse } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { toStorableFileName } from '@ostral/core/files/storable-file-name';

const NUMBERED_CANDIDATES = 100;

const PREVIEW_MIME_TYPES = new Map([
  ['.avif', 'image/avif'],
  ['.bmp', 'image/bmp'],
  ['.gif', 'image/gif'],
  ['.ico', 'image/x-icon'],
  ['.jpeg', 'image/jpeg'],
  ['.jpg', 'image/jpeg'],
  ['.pdf', 'application/pdf'],
  // A player refuses a data URL of unknown type, and takes the QuickTime container only as MP4.
  ['.mp4', 'video/mp4'],
  ['.m4v', 'video/mp4'],
  ['.mov', 'video/mp4'],
  ['.webm', 'video/webm'],
  ['.png', 'image/png'],
  ['.svg', 'image/svg+xml'],
  ['.webp', 'image/webp'],
]);
const TEXT_MIME_TYPES = new Map([
  ['.csv', 'text/csv'],
  ['.html', 'text/html'],
  ['.json', 'application/json'],
  ['.md', 'text/markdown'],
  ['.txt', 'text/plain'],
]);

/** Knows pictures, PDFs and videos only. */
export function inferPreviewMimeType(path: string): string {
  return PREVIEW_MIME_TYPES.get(extname(path).toLowerCase()) ?? 'application/octet-stream';
}

export function inferMimeType(path: string): string {
  return TEXT_MIME_TYPES.get(extname(path).toLowerCase()) ?? inferPreviewMimeType(path);
}

export function sanitizeSessionAttachmentFilename(name: string): string {
  const safe = toStorableFileName(name)
    .replace(/\.{2,}/g, '.')
    .replace(/^[.\s]+|[.\s]+$/g, '');
  return safe || 'unnamed';
}

/**
 * Creates a file under the first free one of "report.pdf", "report-2.pdf" and so on, and answers its path.
 * `create` must fail with EEXIST on a name that is taken, which keeps simultaneous writers apart.
 */
export async function createUnderFreeName(
  folder: string,
  wantedName: string,
  create: (path: string) => Promise<void>,
): Promise<string> {
  const { name: stem, ext } = parse(sanitizeSessionAttachmentFilename(wantedName));
  for (let attempt = 1; ; attempt++) {
    const suffix = attempt > NUMBERED_CANDIDATES ? randomUUID() : attempt;
    const path = join(folder, attempt === 1 ? stem + ext : `${stem}-${suffix}${ext}`);
    try {
      await create(path);
      return path;
    } catch (error) {
      const code = getErrorCode(error);
      // Half a file on a full disk is of no use, and takes the last room.
      if (code === 'ENOSPC') await rm(path, { force: true });
      if (code !== 'EEXIST') throw error;
    }
  }
}
