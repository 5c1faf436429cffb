/*
 * Answers a page's requests to read a file by its path, as text, bytes, a data URL, a thumbnail or
 * size and time. Each request passes through one wrapper, which checks the argument, has the path
 * resolved and admitted, and then runs the reader for that channel. The readers therefore receive
 * a real path and do no checks of their own on access.
 */
import { existsSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { FileStats } from '@ostral/contract/local-files';
import { textOf } from '@ostral/core/files/decode-text';
import type { Sender } from '@ostral/host/facets/channels';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { isHeicImage } from '../attachments/heic';
import { inferPreviewMimeType } from '../attachments/session-file-names';
import { findReadableFile } from '../attachments/shown-file';
import { runInAttachmentWorker } from '../attachments/worker/attachment-worker';
import { failureMessage } from '../ipc/failure-message';
import type { RunningBuild } from '../runtime/runtime-paths';
import { gridThumbnailUrl } from './attachment-thumbnails';
import type { FileChannelDeps } from './file-channel-deps';

/**
 * Builds a channel handler from a reader. The log name goes into the log, and the action completes
 * "Failed to …" in the error that the page receives.
 */
function guarded<Result>(logName: string, action: string, read: (realPath: string) => Promise<Result>) {
  return async (_sender: Sender, path: unknown): Promise<Result> => {
    try {
      // A path that is not a string throws here too, so it is logged and worded like a failed
      // read.
      return await read(await findReadableFile(z.string().parse(path)));
    } catch (cause) {
      const message = failureMessage(cause, 'Unknown error');
      ipcLog.error(`${logName} error:`, message);
      throw new Error(`Failed to ${action}: ${message}`, { cause });
    }
  };
}

const readText = async (path: string) => textOf(await readFile(path));
/**
 * Null stands for a file that is absent at this check. One that disappears between the check and
 * the read still rejects.
 */
const readTextIfExists = (path: string) => (existsSync(path) ? readText(path) : Promise.resolve(null));
const readBytes = async (path: string) => new Uint8Array(await readFile(path));
/**
 * The time is in milliseconds since the epoch and can have a fraction.
 */
export async function readStats(path: string): Promise<FileStats> {
  const { size, mtimeMs } = await stat(path);
  return { size, modifiedAt: mtimeMs };
}

/** A page cannot draw the HEIC photos that an iPhone takes. */
async function readDataUrl(app: RunningBuild, path: string): Promise<string> {
  // Read before the type is settled, because the HEIC test looks at the bytes as well as at the
  // type derived from the name.
  const bytes = await readFile(path);
  const mimeType = inferPreviewMimeType(path);
  if (!isHeicImage(mimeType, bytes)) return `data:${mimeType};base64,${bytes.toString('base64')}`;
  // The conversion is handed to the attachment worker, and the result is labelled JPEG whatever
  // the file's ending says.
  const jpeg = await runInAttachmentWorker(app, 'heicToJpeg', { bytes, name: basename(path) });
  return `data:image/jpeg;base64,${Buffer.from(jpeg).toString('base64')}`;
}

export function registerLocalFileChannels({ app, channels, thumbnails }: FileChannelDeps['host']): void {
  channels.handle('READ_FILE', guarded('readFile', 'read file', readText));
  channels.handle(
    'READ_FILE_IF_EXISTS',
    guarded<string | null>('readFileIfExists', 'read file', readTextIfExists),
  );
  channels.handle(
    'READ_FILE_DATA_URL',
    guarded('readFileDataUrl', 'read file as data URL', (path) => readDataUrl(app, path)),
  );
  // Answers null, and not an error, for a file that is no picture.
  channels.handle(
    'READ_FILE_THUMBNAIL',
    guarded('readFileThumbnail', 'read file as thumbnail', (path) => gridThumbnailUrl(thumbnails, path)),
  );
  channels.handle('READ_FILE_BINARY', guarded('readFileBinary', 'read file as binary', readBytes));
  channels.handle('READ_FILE_STATS', guarded('readFileStats', 'read file', readStats));
}
