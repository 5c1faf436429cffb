import { readFileSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { getMimeType } from '@ostral/core/files/file-type';
import { ICON_EXTENSIONS } from '@ostral/core/icons/icon-values';

const MAX_ICON_BYTES = 50 * 1024;

/** A small icon file as a data URL that pages can show. Nothing for an emoji or a file that cannot be used. */
export function encodeIconToDataUrl(iconPath: string | undefined): string | undefined {
  if (iconPath?.startsWith('data:')) return iconPath;
  if (!iconPath || !ICON_EXTENSIONS.includes(extname(iconPath).toLowerCase())) return undefined;
  try {
    if (statSync(iconPath).size > MAX_ICON_BYTES) return undefined;
    return `data:${getMimeType(iconPath)};base64,${readFileSync(iconPath, 'base64')}`;
  } catch {
    return undefined;
  }
}
