import { randomBytes } from 'node:crypto';
import { chmod, mkdir, open, realpath, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { renameFile } from '../../files/rename-file';

export const OWNER_READ_WRITE_MODE = 0o600;
export const OWNER_DIR_MODE = 0o700;

export const randomSuffix = () => randomBytes(6).toString('hex');

/** The owner's share of a mode, always with reading and writing. */
export function ownerOnlyMode(mode = OWNER_READ_WRITE_MODE): number {
  return (mode & 0o700) | OWNER_READ_WRITE_MODE;
}

export function formatJson(value: unknown): string {
  return `${JSON.stringify(value, null, 2)}\n`;
}

async function chmodIfSupported(path: string, mode: number): Promise<void> {
  if (process.platform !== 'win32') await chmod(path, mode);
}

/** Fails when the path exists. The content is on the disk when it returns. */
export async function writeFileWithMode(path: string, content: string, mode: number): Promise<void> {
  const file = await open(path, 'wx', mode);
  try {
    await file.writeFile(content);
    await file.sync();
  } finally {
    await file.close();
  }
  // The process's creation mask may have narrowed it.
  await chmodIfSupported(path, mode);
}

/** Nobody but the owner can read the content before it is in place. A link stays one, and its file gets the content. */
export async function writeJsonAtomically(linkOrPath: string, value: unknown, mode: number): Promise<void> {
  const path = await realpath(linkOrPath).catch(() => linkOrPath);
  await mkdir(dirname(path), { recursive: true });
  const temporaryPath = join(dirname(path), `.${Date.now()}-${randomSuffix()}.tmp`);
  try {
    await writeFileWithMode(temporaryPath, formatJson(value), ownerOnlyMode(mode));
    await renameFile(temporaryPath, path);
    await chmodIfSupported(path, mode);
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => undefined);
    throw error;
  }
}
