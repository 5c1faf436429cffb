import { randomUUID } from 'node:crypto';
import { rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ThumbnailsFacet } from '@ostral/host/facets/shell';

const THUMBNAIL_SIZE = { width: 200, height: 200 };

/** Null for anything that is not a picture. */
async function scaleDown(path: string): Promise<Buffer | null> {
  const { default: sharp } = await import('sharp');
  return sharp(path, { autoOrient: true })
    .resize({ ...THUMBNAIL_SIZE, fit: 'inside', withoutEnlargement: true })
    .png()
    .toBuffer()
    .catch(() => null);
}

/** A PNG in base64. Where the system makes no previews, pictures still get one. */
export async function thumbnailOfFile(thumbnails: ThumbnailsFacet, path: string): Promise<string | null> {
  const png = await (thumbnails.createFromFile?.(path, THUMBNAIL_SIZE) ?? scaleDown(path));
  return png?.length ? Buffer.from(png).toString('base64') : null;
}

/** The system previews files only, and tells their kind by their ending. */
export async function thumbnailOfBytes(
  thumbnails: ThumbnailsFacet,
  base64: string,
  mimeType: string,
): Promise<string | null> {
  // The type comes from a page and must not steer the path.
  const extension = mimeType.split('/')[1]?.replace(/[^a-z\d+-]/gi, '') || 'bin';
  const path = join(tmpdir(), `tarnovel-thumb-${randomUUID()}.${extension}`);
  try {
    await writeFile(path, Buffer.from(base64, 'base64'), { mode: 0o600 });
    return await thumbnailOfFile(thumbnails, path);
  } finally {
    await rm(path, { force: true }).catch(() => undefined);
  }
}
