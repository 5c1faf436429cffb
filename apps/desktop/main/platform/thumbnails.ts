/*
 * Answers a thumbnail URL with a 64 by 64 PNG or a bare error status. The path in the URL is
 * resolved to a real file and checked to be an attachment, and only then looked up in the cache or
 * drawn. The system's own thumbnailer goes first, and sharp steps in for image formats. The cache
 * belongs to one handler and lives as long as it does.
 */
import { readFile, realpath, stat } from 'node:fs/promises';
import { extname, isAbsolute } from 'node:path';
import type { ThumbnailHandler, ThumbnailsFacet } from '@ostral/host/facets/shell';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { mainLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { getWorkspaceSessionsPath } from '@ostral/shared/workspaces/workspace-paths';
import { isAttachment, locateKeptFile } from '../attachments/kept-file';
import { followConfigFolder, isForeignPath } from './validate-file-path';

const THUMBNAIL_SIZE = 64;
const MAX_CACHE_ENTRIES = 200;
const IMAGE_EXTENSIONS = new Set([
  'png',
  'jpg',
  'jpeg',
  'gif',
  'webp',
  'bmp',
  'tiff',
  'tif',
  'ico',
  'heic',
  'heif',
]);
/**
 * Formats that depend on the system's thumbnailer: where it yields nothing, they get no preview,
 * since generateThumbnail scales only IMAGE_EXTENSIONS.
 */
const OS_THUMBNAIL_EXTENSIONS = new Set([
  'pdf',
  'svg',
  'psd',
  'ai',
  'rtf',
  'doc',
  'docx',
  'xls',
  'xlsx',
  'ppt',
  'pptx',
]);

async function resolveAllowedAttachmentPath(path: string): Promise<string | undefined> {
  const roots = getWorkspaces().map(({ rootPath }) => getWorkspaceSessionsPath(rootPath));
  // Must precede realpath, which would already touch the other host.
  if (isForeignPath(path, roots)) return undefined;
  // Links are resolved first, so the attachment check judges the file that will be read, not the
  // link that names it.
  const file = await realpath(followConfigFolder(path)).catch(() => undefined);
  return file && isAttachment(await locateKeptFile(file)) ? file : undefined;
}

/**
 * Without an angle, rotate applies the orientation stored in the photo, which has to happen before
 * the resize. Given both sides, resize crops to fill: of a 4000 by 3000 picture, the middle 3000
 * by 3000 is kept.
 */
async function scaleImage(path: string): Promise<Uint8Array> {
  const { default: sharp } = await import('sharp');
  // From a buffer, because the library caches files by name and would miss a change.
  return sharp(await readFile(path))
    .rotate()
    .resize(THUMBNAIL_SIZE, THUMBNAIL_SIZE)
    .png()
    .toBuffer();
}

const refuse = (status: number) => new Response(null, { status });

/** Serves small previews of the files attached to sessions, and of nothing else. */
export function createThumbnailHandler(system: Pick<ThumbnailsFacet, 'createFromFile'>): ThumbnailHandler {
  const cache = new Map<string, { mtimeMs: number; png: Uint8Array }>();

  async function generateThumbnail(path: string, extension: string): Promise<Uint8Array | null> {
    // On a host without createFromFile the whole chain, catch included, is skipped and gives
    // undefined.
    const fromSystem = await system
      .createFromFile?.(path, { width: THUMBNAIL_SIZE, height: THUMBNAIL_SIZE })
      .catch(() => null);
    if (fromSystem?.length) return fromSystem;
    return IMAGE_EXTENSIONS.has(extension) ? scaleImage(path).catch(() => null) : null;
  }

  async function thumbnailOf(path: string): Promise<Uint8Array | null> {
    const extension = extname(path).slice(1).toLowerCase();
    if (!IMAGE_EXTENSIONS.has(extension) && !OS_THUMBNAIL_EXTENSIONS.has(extension)) return null;
    const stats = await stat(path).catch(() => null);
    if (!stats?.isFile()) return null;
    const cached = cache.get(path);
    // A file whose modification time differs from the cached one is drawn again.
    if (cached?.mtimeMs === stats.mtimeMs) return cached.png;
    const png = await generateThumbnail(path, extension);
    if (!png) return null;
    // Setting an existing key would keep its old place in the Map; deleting it first moves it to
    // the end, so the front holds the previews drawn longest ago.
    cache.delete(path);
    cache.set(path, { mtimeMs: stats.mtimeMs, png });
    // Up to 200 entries the slice is empty; with 201 it holds the first key alone.
    for (const oldest of [...cache.keys()].slice(0, -MAX_CACHE_ENTRIES)) cache.delete(oldest);
    return png;
  }

  return async (url) => {
    try {
      // The path travels percent-encoded behind the first slash: /%2Ftmp%2Fa.png becomes
      // /tmp/a.png. A malformed escape throws and ends as a 500.
      const requested = decodeURIComponent(new URL(url).pathname.slice(1));
      if (!isAbsolute(requested)) return refuse(400);
      const path = await resolveAllowedAttachmentPath(requested);
      if (!path) return refuse(403);
      const png = await thumbnailOf(path);
      if (!png) return refuse(404);
      return new Response(new Uint8Array(png), {
        headers: { 'Content-Type': 'image/png', 'Cache-Control': 'max-age=3600' },
      });
    } catch (error) {
      mainLog.warn('Thumbnail protocol error:', error);
      recordError(error, { 'error.type': 'thumbnail_protocol_error' });
      return refuse(500);
    }
  };
}
