/*
 * Decides what an icon setting means and fetches a local copy of one that is a web address. A
 * setting is first narrowed to an emoji or an address, an address without a local file then calls
 * for a download, and the download is saved under a name that findIconFile can find. Rejected
 * values and failed downloads go to the debug log and come back as undefined, so an icon problem
 * does not stop the caller.
 */
import { existsSync } from 'node:fs';
import { join, posix } from 'node:path';
import { ICON_EXTENSIONS, isEmoji, isIconUrl, isInvalidIconValue } from '@ostral/core/icons/icon-values';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { atomicWriteFile } from '../files/atomic-write';
import { debug } from '../logging/debug';
import { limitResponseBody } from '../mcp/limit-response-body';

/**
 * The signal stays in force while the body is read, so this limits the whole download and not just
 * the wait for the first answer.
 */
const DOWNLOAD_TIMEOUT_MS = 30_000;
const MAX_ICON_BYTES = 2 * 1024 * 1024;

const CONTENT_TYPE_TO_EXT = new Map([
  ['image/svg+xml', '.svg'],
  ['image/png', '.png'],
  ['image/jpeg', '.jpg'],
  ['image/jpg', '.jpg'],
  ['image/x-icon', '.ico'],
  ['image/vnd.microsoft.icon', '.ico'],
  ['image/webp', '.webp'],
  ['image/gif', '.gif'],
]);

/** The value, trimmed, when it is an emoji or a web address. `context` labels the debug lines. */
export function validateIconValue(icon: unknown, context = 'Icon'): string | undefined {
  const value = trimmedText(icon);
  if (!value) return undefined;
  if (isInvalidIconValue(value)) {
    debug(`[${context}] Invalid icon value (inline SVG or relative path not supported):`, value.slice(0, 50));
    return undefined;
  }
  if (isEmoji(value) || isIconUrl(value)) return value;
  debug(`[${context}] Unknown icon format, must be emoji or URL:`, value);
  return undefined;
}

/**
 * Where several icon files exist, the order of ICON_EXTENSIONS decides which one is used.
 */
export function findIconFile(folder: string): string | undefined {
  return ICON_EXTENSIONS.map((extension) => join(folder, `icon${extension}`)).find((path) =>
    existsSync(path),
  );
}

/**
 * A local file of any age is enough: a changed address causes no new download while the old file
 * is there.
 */
export function needsIconDownload(iconValue: string | undefined, localIconPath: string | undefined): boolean {
  return iconValue !== undefined && isIconUrl(iconValue) && !localIconPath;
}

function extensionOfDownload(response: Response, iconUrl: string): string | undefined {
  // Parameters after the semicolon are cut off, so "image/png; charset=binary" is looked up as
  // "image/png".
  const [contentType = ''] = (response.headers.get('content-type') ?? '').split(';');
  // The path alone is used, without the query: "/logo.JPEG?v=2" gives ".jpg". This counts only
  // when the content type is not in the map.
  const inUrl = posix.extname(new URL(iconUrl).pathname).toLowerCase().replace('.jpeg', '.jpg');
  return (
    CONTENT_TYPE_TO_EXT.get(contentType.trim()) ?? ICON_EXTENSIONS.find((extension) => extension === inUrl)
  );
}

/** Saves the icon into an existing folder and gives its path; undefined on any failure. */
export async function downloadIcon(
  targetDir: string,
  iconUrl: string,
  context = 'Icon',
  filenameBase = 'icon',
): Promise<string | undefined> {
  debug(`[${context}] Downloading icon from:`, iconUrl);
  try {
    // The address may have come with a workflow that somebody else wrote.
    const response = limitResponseBody(
      await fetch(iconUrl, {
        headers: { 'User-Agent': 'Ostral/1.0' },
        signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS),
      }),
      MAX_ICON_BYTES,
      () => new Error('The icon is too large'),
    );
    // fetch does not reject on a status such as 404, so without this test an error page would be
    // saved as the icon.
    if (!response.ok) {
      debug(`[${context}] Icon download failed:`, response.status, response.statusText);
      return undefined;
    }
    const extension = extensionOfDownload(response, iconUrl);
    if (!extension) debug(`[${context}] Could not determine icon type, defaulting to .svg`);

    const iconPath = join(targetDir, `${filenameBase}${extension ?? '.svg'}`);
    // The body is read in full before the write begins, so a download that breaks off leaves no
    // file behind.
    await atomicWriteFile(iconPath, new Uint8Array(await response.arrayBuffer()));
    debug(`[${context}] Icon downloaded successfully:`, iconPath);
    return iconPath;
  } catch (error) {
    debug(`[${context}] Icon download error:`, error);
    return undefined;
  }
}
