/*
 * Fetches a remote file into the session's downloads folder and reports where it went.
 * `fetchPublicUrl` hands over a response whose body is still unread. A status outside 200 to 299
 * turns into an error with an excerpt of that body. Otherwise a file name is chosen, and the body
 * streams through any decoders and a check of the free disk space into a newly created file.
 * Whichever way this ends, the response has to be read or destroyed.
 */
import { mkdir, rm, statfs } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { basename, posix } from 'node:path';
import { Duplex, type Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import { tool } from '@ostral/claude-agent-sdk/tools';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { percentDecode } from '@ostral/core/links/percent-decode';
import { onOneLine } from '@ostral/core/text/quoted-text';
import { z } from 'zod';
import { getSessionDownloadsPath } from '../../sessions/session-paths';
import { callSignal } from '../call-signal';
import type { SessionToolScope } from '../tool-family';
import { errorResult, type ToolResult, textResult } from '../tool-result';
import { toolsLog } from '../tools-log';
import { type DownloadNetwork, fetchPublicUrl } from './fetch-public-url';
import {
  createUniqueFile,
  decodeHeader,
  parseContentDispositionFilename,
  sanitizeFilename,
} from './file-names';

const MAX_DETAIL_LENGTH = 500;
/**
 * The number of bytes let through between two looks at the free space, so that not every chunk
 * costs a `statfs`.
 */
const DISK_CHECK_BYTES = 16 * 1024 * 1024;

export interface DownloadLimits {
  /** Ends a download whose server has stalled, however long the whole may take. */
  silenceMs: number;
  /** Left to the user on the disk, whatever a server sends. */
  minFreeBytes: number;
  /**
   * Aborting it makes the pipeline in `saveBody` reject, which also removes the partial file.
   */
  signal?: AbortSignal;
}

const LIMITS: DownloadLimits = { silenceMs: 2 * 60 * 1000, minFreeBytes: 500 * 1024 * 1024 };

/**
 * Holds factories, because a stream serves only one download. An encoding that is not listed adds
 * no step, and its bytes are saved as they arrive.
 */
const DECODERS = new Map<string, () => Transform>([
  ['gzip', createGunzip],
  ['x-gzip', createGunzip],
  ['deflate', createInflate],
  ['br', createBrotliDecompress],
]);

const DESCRIPTION = `Download a remote HTTP(S) file into this session's downloads folder.

Use this after tools that return temporary download URLs instead of local files.
Returns the absolute local path, file name, MIME type, size in bytes and the session-relative downloads path.

- Pass an explicit filename when the upstream tool returned one.
- Download at once: the URL may expire quickly.
- The file goes into the session's "downloads" folder, not the user's Downloads folder.
- Afterwards use the returned absolute path with Read or other file-aware tools.`;

async function readExcerpt(response: IncomingMessage): Promise<string> {
  let text = '';
  // `setEncoding` keeps a character whole when its bytes are split between two chunks. Leaving the
  // loop early destroys the response, so a long error page is not read to its end.
  for await (const chunk of response.setEncoding('utf8')) {
    text += chunk;
    if (text.length >= MAX_DETAIL_LENGTH) break;
  }
  return text.slice(0, MAX_DETAIL_LENGTH);
}

/** Some servers compress what was asked for as it is. Others call an archive compressed that is meant to stay so. */
function decodersFor({ headers }: IncomingMessage, name: string): Transform[] {
  if (/\.t?gz$/i.test(name)) return [];
  const encodings = headers['content-encoding']?.toLowerCase().split(',') ?? [];
  // The header lists encodings in the order they were applied, so they are undone from the last:
  // "deflate, gzip" is gunzipped first and inflated second.
  return encodings.reverse().flatMap((encoding) => DECODERS.get(encoding.trim())?.() ?? []);
}

/** Passes the chunks on for as long as the disk has room. */
function stopWhenDiskIsLow(dir: string, minFreeBytes: number): Duplex {
  // Starts at the threshold, so the very first chunk triggers a check before anything is written.
  let unchecked = DISK_CHECK_BYTES;
  return Duplex.from(async function* (chunks: AsyncIterable<Buffer>) {
    for await (const chunk of chunks) {
      unchecked += chunk.length;
      if (unchecked >= DISK_CHECK_BYTES) {
        const { bavail, bsize } = await statfs(dir);
        // With 100,000 free blocks of 4096 bytes, 409,600,000 bytes are left. That is below the
        // default 524,288,000, so the download stops.
        if (bavail * bsize < minFreeBytes) throw new Error('The disk is nearly full');
        unchecked = 0;
      }
      yield chunk;
    }
  });
}

/** Leaves no half of a file behind. */
async function saveBody(
  response: IncomingMessage,
  dir: string,
  name: string,
  { minFreeBytes, signal }: DownloadLimits,
): Promise<{ path: string; size: number }> {
  // Stays outside the `try`: if it fails, there is no file of this download to remove. Afterwards
  // the path belongs to this call alone, so deleting it cannot hit another download.
  const { path, handle } = await createUniqueFile(dir, name);
  const file = handle.createWriteStream();
  try {
    // The disk check follows the decoders and so counts unpacked bytes. A small compressed body
    // can grow far beyond its size on the wire.
    const steps = [...decodersFor(response, name), stopWhenDiskIsLow(dir, minFreeBytes)];
    await pipeline([response, ...steps, file], { signal });
    // Counts the bytes written after decoding, which may differ from the length that the server
    // announced.
    return { path, size: file.bytesWritten };
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  }
}

export async function saveRemoteFileToSessionDownloads(
  { sessionId, workspaceRootPath }: SessionToolScope,
  { url, filename }: { url: string; filename?: string },
  network?: DownloadNetwork,
  limits = LIMITS,
): Promise<ToolResult> {
  const dir = getSessionDownloadsPath(workspaceRootPath, sessionId);
  await mkdir(dir, { recursive: true });
  let response: IncomingMessage;
  try {
    ({ response } = await fetchPublicUrl(url, { network, silenceMs: limits.silenceMs }));
  } catch (error) {
    return errorResult(`Failed to download remote file: ${toErrorMessage(error)}`);
  }
  const { statusCode = 0, headers } = response;
  // `fetchPublicUrl` has already followed the redirects it could, so a 304, or a 302 without a
  // location, is refused here. A missing status counts as 0 and is refused too.
  if (statusCode < 200 || statusCode > 299)
    return errorResult(
      `Remote download failed (${statusCode}): ${onOneLine(await readExcerpt(response).catch(() => 'Unknown error'))}`,
    );

  // `||` lets an empty name fall through to the next source. The last one is the URL that was
  // asked for, not the one a redirect led to: "/files/a%20b.pdf?x=1" gives "a b.pdf". Decoding can
  // bring slashes back into a name, so `sanitizeFilename` must come after it.
  const name =
    filename ||
    parseContentDispositionFilename(decodeHeader(headers['content-disposition'])) ||
    percentDecode(posix.basename(new URL(url).pathname));
  try {
    const { path, size } = await saveBody(response, dir, sanitizeFilename(name), limits);
    toolsLog.debug(`download_remote_file saved: ${path}`);
    // The name is taken from the saved path, since `createUniqueFile` may have added a number to
    // the one asked for.
    return textResult(
      [
        'Downloaded file successfully.',
        `Local path: ${path}`,
        `Session path: downloads/${basename(path)}`,
        `Filename: ${basename(path)}`,
        `MIME type: ${onOneLine(headers['content-type'] ?? 'application/octet-stream')}`,
        `Size: ${size} bytes`,
      ].join('\n'),
    );
  } catch (error) {
    // `saveBody` can fail before its pipeline takes over the response, for instance while creating
    // the file. The connection would then stay open.
    response.destroy();
    return errorResult(`Failed to save downloaded file: ${toErrorMessage(error)}`);
  }
}

export function createDownloadRemoteFileTool(scope: SessionToolScope) {
  return tool(
    'download_remote_file',
    DESCRIPTION,
    {
      url: z.url().describe('Remote HTTP(S) URL to download'),
      filename: z
        .string()
        .optional()
        .describe('Optional output filename override. Defaults to the response filename or URL basename.'),
    },
    (input, extra) =>
      saveRemoteFileToSessionDownloads(scope, input, undefined, { ...LIMITS, signal: callSignal(extra) }),
  );
}
