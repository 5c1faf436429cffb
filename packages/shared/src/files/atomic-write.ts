import { randomUUID } from 'node:crypto';
import { mkdirSync, renameSync, unlinkSync, writeFileSync } from 'node:fs';
import { mkdir, unlink, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { renameFile, renameFileSync } from './rename-file';

interface AtomicWriteOptions {
  encoding?: BufferEncoding;
  /** Permission bits. The file has them from the moment it exists, so a secret is never briefly readable. */
  mode?: number;
  /** Waits until the bytes are on the disk, so that a power cut cannot leave the file empty. */
  flush?: boolean;
  /** Creates missing parent folders. Off by default, so that a late write cannot revive a deleted folder. */
  createParents?: boolean;
}

interface JsonWriteOptions extends Omit<AtomicWriteOptions, 'encoding'> {
  /** Defaults to true. */
  trailingNewline?: boolean;
}

function temporaryPathFor(filePath: string): string {
  return `${filePath}.${process.pid}.${randomUUID()}.tmp`;
}

function toJsonText(value: unknown, trailingNewline = true): string {
  return `${JSON.stringify(value, null, 2)}${trailingNewline ? '\n' : ''}`;
}

/**
 * Writes so that a reader sees either the old content or the whole new content. With `isRetried` it does not wait for a
 * program that has the file open, for a caller that then reads it anew.
 */
export function atomicWriteFileSync(
  filePath: string,
  data: string | Uint8Array,
  { encoding, mode, flush, createParents, isRetried }: AtomicWriteOptions & { isRetried?: boolean } = {},
): void {
  if (createParents) mkdirSync(dirname(filePath), { recursive: true });
  const temporaryPath = temporaryPathFor(filePath);
  try {
    writeFileSync(temporaryPath, data, { encoding, mode, flush });
    (isRetried ? renameSync : renameFileSync)(temporaryPath, filePath);
  } catch (error) {
    try {
      unlinkSync(temporaryPath);
    } catch {
      // The failure of the write is the one worth reporting.
    }
    throw error;
  }
}

/** As `atomicWriteFileSync`. Overlapping calls for one file may land in either order. */
export async function atomicWriteFile(
  filePath: string,
  data: string | Uint8Array | AsyncIterable<string>,
  { encoding, mode, flush, createParents }: AtomicWriteOptions = {},
): Promise<void> {
  if (createParents) await mkdir(dirname(filePath), { recursive: true });
  const temporaryPath = temporaryPathFor(filePath);
  try {
    await writeFile(temporaryPath, data, { encoding, mode, flush });
    await renameFile(temporaryPath, filePath);
  } catch (error) {
    await unlink(temporaryPath).catch(() => undefined);
    throw error;
  }
}

/** Atomically writes JSON indented by two spaces. */
export function atomicWriteJsonSync(filePath: string, value: unknown, options: JsonWriteOptions = {}): void {
  atomicWriteFileSync(filePath, toJsonText(value, options.trailingNewline), options);
}

export async function atomicWriteJson(
  filePath: string,
  value: unknown,
  options: JsonWriteOptions = {},
): Promise<void> {
  await atomicWriteFile(filePath, toJsonText(value, options.trailingNewline), options);
}
