import { randomUUID } from 'node:crypto';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ThumbnailsFacet } from '@ostral/host/facets/shell';
import { inferPreviewMimeType } from '../attachments/session-file-names';

const ATTACHMENT_EDGE = 200;
/** Fills a square of the picture grid on a dense display. */
const GRID_EDGE = 480;

/** Null for anything that is not a picture. */
async function scaleDown(path: string, size: { width: number; height: number }): Promise<Buffer | null> {
  const { default: sharp } = await import('sharp');
  // From a buffer, because the library caches files by name and would miss a change.
  return sharp(await readFile(path), { autoOrient: true })
    .resize({ ...size, fit: 'inside', withoutEnlargement: true })
    .png()
    .toBuffer()
    .catch(() => null);
}

/** A PNG in base64. Where the system makes no previews, pictures still get one. */
export async function thumbnailOfFile(
  thumbnails: ThumbnailsFacet,
  path: string,
  edge = ATTACHMENT_EDGE,
): Promise<string | null> {
  const size = { width: edge, height: edge };
  const png = await (thumbnails.createFromFile?.(path, size) ?? scaleDown(path, size));
  return png?.length ? Buffer.from(png).toString('base64') : null;
}

/** A format that is not known here, such as BMP, is left to the page as it is. */
export async function gridThumbnailUrl(thumbnails: ThumbnailsFacet, path: string): Promise<string | null> {
  const png = await thumbnailOfFile(thumbnails, path, GRID_EDGE).catch(() => null);
  if (png) return `data:image/png;base64,${png}`;
  const mimeType = inferPreviewMimeType(path);
  return mimeType.startsWith('image/') ? `data:${mimeType};base64,${await readFile(path, 'base64')}` : null;
}

/** The system previews files only, and tells their kind by their ending. */
export async function thumbnailOfBytes(
  thumbnails: ThumbnailsFacet,
  bytes: Uint8Array,
  mimeType: string,
): Promise<string | null> {
  // The type comes from a page and must not steer the path.
  const extension = mimeType.split('/')[1]?.replace(/[^a-z\d+-]/gi, '') || 'bin';
  const path = join(tmpdir(), `tarnovel-thumb-${randomUUID()}.${extension}`);
  try {
    await writeFile(path, bytes, { mode: 0o600 });
    return await thumbnailOfFile(thumbnails, path);
  } finally {
    await rm(path, { force: true }).catch(() => undefined);
  }
}
