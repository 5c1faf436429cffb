import { realpathSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { getEngineProjectsDir } from '../../agent/launch/sdk-config';
import { findFolder, isOutOfReach } from '../../files/folder-reach';
import { debug } from '../../logging/debug';
import { linesOf } from './transcript-lines';

/** Names one transcript of the agent engine. */
export interface SdkTranscriptBinding {
  sdkSessionId: string;
  sdkCwd?: string;
}

export interface SdkSessionStoreFile extends Required<SdkTranscriptBinding> {
  transcriptPath: string;
}

const TRANSCRIPT_EXTENSION = '.jsonl';
const MAX_KEY_LENGTH = 200;

const listOrEmpty = (folder: string) => readdir(folder).catch((): string[] => []);
const statOrNull = (path: string) => stat(path).catch(() => null);

function sdkPathHash(text: string): number {
  let hash = 0;
  for (let index = 0; index < text.length; index++) hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0;
  return hash;
}

export function realPathOrSelf(path: string): string {
  if (isOutOfReach(path)) return path;
  try {
    return realpathSync(path);
  } catch {
    return path;
  }
}

/** The name that the engine gives to the project folder of a working folder. */
export function sdkProjectKeyFromCwd(cwd: string): string {
  return keyOf(realPathOrSelf(resolve(cwd)));
}

function keyOf(realPath: string): string {
  const path = realPath.normalize('NFC');
  const key = path.replace(/[^A-Za-z0-9]/g, '-');
  if (key.length <= MAX_KEY_LENGTH) return key;
  return `${key.slice(0, MAX_KEY_LENGTH)}-${Math.abs(sdkPathHash(path)).toString(36)}`;
}

/** Where the engine files the transcripts of a working folder. */
export function sdkProjectDirFromCwd(cwd: string): string {
  return join(getEngineProjectsDir(), sdkProjectKeyFromCwd(cwd));
}

export async function findSdkSessionStoreFilesForCwd(sdkCwd: string): Promise<SdkSessionStoreFile[]> {
  await findFolder(sdkCwd);
  const projectDir = sdkProjectDirFromCwd(sdkCwd);
  const files: SdkSessionStoreFile[] = [];
  for (const name of (await listOrEmpty(projectDir)).sort()) {
    const transcriptPath = join(projectDir, name);
    if (name.endsWith(TRANSCRIPT_EXTENSION) && (await statOrNull(transcriptPath))?.isFile()) {
      files.push({ sdkSessionId: basename(name, TRANSCRIPT_EXTENSION), sdkCwd, transcriptPath });
    }
  }
  return files;
}

async function findFile(folder: string, fileName: string): Promise<string | null> {
  for (const name of await listOrEmpty(folder)) {
    const path = join(folder, name);
    const status = await statOrNull(path);
    if (status?.isFile() && name === fileName) return path;
    const found = status?.isDirectory() ? await findFile(path, fileName) : null;
    if (found) return found;
  }
  return null;
}

/** Walks every project folder; where the working folder is known, look there first. */
export function findSdkSessionStoreFilePath(sdkSessionId: string): Promise<string | null> {
  return findFile(getEngineProjectsDir(), `${sdkSessionId}${TRANSCRIPT_EXTENSION}`);
}

/** The engine's own records, such as whole requests, can be most of a transcript. They begin with their type. */
const OWN_RECORD = /^\{"type":"(?!(?:user|assistant|system|attachment)")/;
const MAX_TYPE_LENGTH = 40;

/** The rows of the conversation. The engine's own records are passed over unread. */
async function* rowsIn(lines: AsyncIterable<Buffer>): AsyncGenerator<unknown> {
  for await (const bytes of lines) {
    if (OWN_RECORD.test(bytes.toString('latin1', 0, MAX_TYPE_LENGTH))) continue;
    const line = bytes.toString().trim();
    try {
      if (line) yield JSON.parse(line);
    } catch {
      debug(`[sdk-session-store] skipping malformed line: ${line.slice(0, 120)}`);
    }
  }
}

/** Where the engine files the transcript, unless its folder has moved since. */
async function usualPathOf({ sdkSessionId, sdkCwd }: Required<SdkTranscriptBinding>): Promise<string> {
  const name = `${basename(sdkSessionId)}${TRANSCRIPT_EXTENSION}`;
  // Few folders are links, and one on a server may take long to tell.
  const path = join(getEngineProjectsDir(), keyOf(resolve(sdkCwd)), name);
  if (await statOrNull(path)) return path;
  await findFolder(sdkCwd);
  return join(sdkProjectDirFromCwd(sdkCwd), name);
}

/** The whole rows in a transcript's last `byteCount` bytes; null when it is no longer than that, or not in its usual place. */
export async function readSessionStoreFileEnd(
  binding: Required<SdkTranscriptBinding>,
  byteCount: number,
): Promise<AsyncIterable<unknown> | null> {
  const path = await usualPathOf(binding);
  const start = ((await statOrNull(path))?.size ?? 0) - byteCount;
  if (start <= 0) return null;
  const lines = linesOf(path, start);
  // It began before.
  await lines.next();
  return rowsIn(lines);
}

/** The rows of a transcript in file order; null when there is no such file. */
export async function readSessionStoreFile({
  sdkSessionId,
  sdkCwd,
}: SdkTranscriptBinding): Promise<AsyncIterable<unknown> | null> {
  const usualPath = sdkCwd && (await usualPathOf({ sdkSessionId, sdkCwd }));
  const isThere = usualPath && (await statOrNull(usualPath))?.isFile();
  const path = isThere ? usualPath : await findSdkSessionStoreFilePath(sdkSessionId);
  return path ? rowsIn(linesOf(path)) : null;
}
