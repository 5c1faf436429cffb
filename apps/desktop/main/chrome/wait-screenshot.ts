/*
 * Checks a captured tab image and wraps it as a data URL with alternative text. An unusable image
 * gives null, and the pixel size is added when the bytes are a PNG.
 */
import type { BrowserWaitScreenshot } from '@ostral/core/sessions/pending-user-action-request';
import type { TabScreenshot } from './chrome-tabs';

const MAX_SCREENSHOT_BYTES = 4 * 1024 * 1024;
const MAX_LABEL_LENGTH = 160;
const PNG_SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);
const ALT = 'Browser page where the user action is needed';

function parsePngDimensions(bytes: Buffer): { width: number; height: number } | undefined {
  // A PNG holds its width at byte 16 and its height at byte 20, so reading both needs 24 bytes.
  if (bytes.length < 24 || !bytes.subarray(0, 8).equals(PNG_SIGNATURE)) return undefined;
  return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) };
}

export function toWaitScreenshot({
  data,
  mimeType,
  url,
  label: rawLabel,
}: TabScreenshot): BrowserWaitScreenshot | null {
  const bytes = Buffer.from(data, 'base64');
  // The limit counts decoded bytes, and exactly 4 MiB still passes.
  if (!mimeType.startsWith('image/') || bytes.length === 0 || bytes.length > MAX_SCREENSHOT_BYTES)
    return null;
  // The cut can split a surrogate pair, and toWellFormed replaces the stray half.
  const label = rawLabel?.trim().slice(0, MAX_LABEL_LENGTH).toWellFormed();
  return {
    src: `data:${mimeType};base64,${data}`,
    alt: label ? `${ALT}: ${label}` : ALT,
    ...(url && { url }),
    ...(label && { label }),
    ...parsePngDimensions(bytes),
  };
}
