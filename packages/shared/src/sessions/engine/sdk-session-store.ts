import { createReadStream, realpathSync } from 'node:fs';
import { readdir, readFile, stat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { text as readText } from 'node:stream/consumers';
import { importSessionToStore, type SessionStore } from '@anthropic-ai/claude-agent-sdk';
import { ensureOstralSdkProcessEnv, getEngineProjectsDir } from '../../agent/launch/sdk-config';
import { debug } from '../../logging/debug';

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

function realPathOrSelf(path: string): string {
  try {
    return realpathSync(path);
  } catch {
    return path;
  }
}

/** The name that the engine gives to the project folder of a working folder. */
export function sdkProjectKeyFromCwd(cwd: string): string {
  const path = realPathOrSelf(resolve(cwd)).normalize('NFC');
  const key = path.replace(/[^A-Za-z0-9]/g, '-');
  if (key.length <= MAX_KEY_LENGTH) return key;
  return `${key.slice(0, MAX_KEY_LENGTH)}-${Math.abs(sdkPathHash(path)).toString(36)}`;
}

/** Where the engine files the transcripts of a working folder. */
export function sdkProjectDirFromCwd(cwd: string): string {
  return join(getEngineProjectsDir(), sdkProjectKeyFromCwd(cwd));
}

export async function findSdkSessionStoreFilesForCwd(sdkCwd: string): Promise<SdkSessionStoreFile[]> {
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

function parseSessionStoreJsonl(contents: string): unknown[] {
  const rows: unknown[] = [];
  for (const untrimmed of contents.split('\n')) {
    const line = untrimmed.trim();
    try {
      if (line) rows.push(JSON.parse(line));
    } catch {
      debug(`[sdk-session-store] skipping malformed SDK transcript fallback line: ${line.slice(0, 120)}`);
    }
  }
  return rows;
}

async function readSessionStoreFileBySessionId(sdkSessionId: string): Promise<unknown[] | null> {
  const path = await findSdkSessionStoreFilePath(sdkSessionId);
  if (!path) return null;
  try {
    return parseSessionStoreJsonl(await readFile(path, 'utf8'));
  } catch (error) {
    debug(`[sdk-session-store] failed to read SDK transcript fallback ${sdkSessionId}:`, error);
    return null;
  }
}

/** The whole rows in a transcript's last `byteCount` bytes; null when it is no longer than that, or not in its usual place. */
export async function readSessionStoreFileEnd(
  { sdkSessionId, sdkCwd }: Required<SdkTranscriptBinding>,
  byteCount: number,
): Promise<unknown[] | null> {
  const path = join(sdkProjectDirFromCwd(sdkCwd), `${basename(sdkSessionId)}${TRANSCRIPT_EXTENSION}`);
  const start = ((await statOrNull(path))?.size ?? 0) - byteCount;
  if (start <= 0) return null;
  const end = await readText(createReadStream(path, { start, highWaterMark: byteCount }));
  return parseSessionStoreJsonl(end.slice(end.indexOf('\n') + 1));
}

/** Collects the main transcript's rows; those with a sub-path belong to sub-agents. */
function createCaptureSessionStore(rows: unknown[]): SessionStore {
  return {
    append: async (key, entries) => {
      if (!key.subpath) for (const entry of entries) rows.push(entry);
    },
    load: async () => null,
  };
}

/** The raw rows of a transcript in file order, or null when it has none. */
export async function importSdkSessionStoreEntries({
  sdkSessionId,
  sdkCwd,
}: SdkTranscriptBinding): Promise<unknown[] | null> {
  ensureOstralSdkProcessEnv();
  try {
    const rows: unknown[] = [];
    await importSessionToStore(sdkSessionId, createCaptureSessionStore(rows), {
      dir: sdkCwd,
      includeSubagents: false,
    });
    if (rows.length > 0) return rows;
  } catch (error) {
    // The rows of an import that broke off are only part of the conversation, so they are not used.
    debug(`[sdk-session-store] failed to import SDK transcript ${sdkSessionId}:`, error);
  }
  const fileRows = await readSessionStoreFileBySessionId(sdkSessionId);
  if (!fileRows?.length) return null;
  debug(`[sdk-session-store] imported SDK transcript ${sdkSessionId} from direct JSONL fallback`);
  return fileRows;
}
