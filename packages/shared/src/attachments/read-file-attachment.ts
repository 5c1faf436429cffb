import { readFile, stat } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { FILE_ATTACHMENT_LIMITS, type FileAttachment } from '@ostral/core/files/file-attachment';
import { getFileType, identifyFile } from '@ostral/core/files/file-type';

const toMb = (bytes: number) => Math.round(bytes / 1024 ** 2);

class AttachmentTooLargeError extends Error {}

export function resolvePath(filePath: string): string {
  if (!filePath.startsWith('~/')) return resolve(filePath);
  return resolve(process.env.HOME || process.env.USERPROFILE || '', filePath.slice(2));
}

/** A file on a share can take long, and must not hold the application up. */
async function read(path: string): Promise<FileAttachment | null> {
  const stats = await stat(path);
  if (!stats.isFile()) return null;
  const { size, mtimeMs: modifiedAt } = stats;
  const name = basename(path);
  const [label, limit] =
    getFileType(path) === 'image'
      ? ['Image', FILE_ATTACHMENT_LIMITS.MAX_RAW_IMAGE_FILE_SIZE]
      : ['File', FILE_ATTACHMENT_LIMITS.MAX_FILE_SIZE];
  if (size > limit) {
    throw new AttachmentTooLargeError(
      `${label} too large: ${name} (${toMb(size)}MB > ${toMb(limit)}MB limit)`,
    );
  }
  const bytes = await readFile(path);
  return {
    ...identifyFile(name, bytes),
    path,
    name,
    size: bytes.length,
    modifiedAt,
    base64: bytes.toString('base64'),
  };
}

/** Null when there is no readable file. An oversized one throws, with a message that is meant for the user. */
export async function readFileAttachment(filePath: string): Promise<FileAttachment | null> {
  try {
    return await read(resolvePath(filePath));
  } catch (error) {
    if (error instanceof AttachmentTooLargeError) throw error;
    return null;
  }
}
