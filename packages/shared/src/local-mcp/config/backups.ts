import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { McpConfigFile } from '@ostral/core/local-mcp/mcp-config';
import { readMcpConfigFile } from './config-files';
import {
  OWNER_DIR_MODE,
  OWNER_READ_WRITE_MODE,
  ownerOnlyMode,
  randomSuffix,
  writeFileWithMode,
  writeJsonAtomically,
} from './owner-files';

/** Gives the file without some secrets, or nothing when it holds none of them. */
export type ScrubSecrets = (file: McpConfigFile) => McpConfigFile | undefined;

const backupFolder = (targetPath: string) => `${targetPath}.bak`;

export async function writeBackup(
  targetPath: string,
  text: string,
  mode: number | undefined,
): Promise<string> {
  const folder = backupFolder(targetPath);
  const path = join(folder, `${new Date().toISOString().replaceAll(':', '-')}-${randomSuffix()}.json`);
  await mkdir(folder, { recursive: true, mode: OWNER_DIR_MODE });
  await writeFileWithMode(path, text, ownerOnlyMode(mode));
  return path;
}

/** A secret that has left the file must not live on in the backups of earlier changes. */
export async function scrubBackups(targetPath: string, scrub: ScrubSecrets): Promise<void> {
  const folder = backupFolder(targetPath);
  for (const name of await readdir(folder)) {
    const backup = readMcpConfigFile(join(folder, name));
    const scrubbed = backup.ok && scrub(backup.config);
    if (scrubbed) await writeJsonAtomically(backup.path, scrubbed.raw, OWNER_READ_WRITE_MODE);
  }
}
