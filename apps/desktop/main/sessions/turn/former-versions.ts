import { createHash } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, rm, rmdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { truncateContextContent } from '@ostral/core/agent/context-block';
import { sleep } from '@ostral/core/async/delay';
import { createLimit } from '@ostral/core/async/limit';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { quoteName } from '@ostral/core/text/quoted-text';
import type { FileGuard, ToolCall } from '@ostral/shared/agent/hooks/file-guard';
import { sessionLog } from '@ostral/shared/logging/logger';
import { getFormerVersionsPath } from '@ostral/shared/sessions/session-paths';
import { isSessionActive } from '../session-activity';
import type { SessionInstance } from '../session-instance';
import { askDisk } from './ask-disk';
import { type FoundFile, findDocuments, findPlaces, lookAt, type Place } from './chat-documents';
import { listKnownFiles } from './known-files';

/** Of all versions of one file. One that another program writes into all the time must not fill the disk. */
const MAX_BYTES = 100 * 1024 * 1024;
const MAX_VERSIONS = 50;
/** Of all documents as they are, the latest first. */
const MAX_TOTAL_BYTES = 500 * 1024 * 1024;
/** How long a call waits for large files, or for a share that no longer answers. The engine refuses one that waits a minute. */
const PATIENCE_MS = 10_000;
const LOOK_EVERY_MS = 1000;
/** A command such as "git checkout" can change hundreds. */
const MAX_NOTE_CHARS = 4000;

/** Where the chat keeps what somebody else had written into a file. */
export function formerVersionsFolder({ workspace, id }: SessionInstance, path: string): string {
  const place = createHash('sha256').update(path).digest('hex').slice(0, 8);
  return join(getFormerVersionsPath(workspace.rootPath, id), place);
}

/** Answers whether there was none. Its parent is not made: the chat may have been deleted meanwhile. */
async function makeFolder(folder: string): Promise<boolean> {
  try {
    await mkdir(folder);
    return true;
  } catch (error) {
    if (getErrorCode(error) === 'EEXIST') return false;
    throw error;
  }
}

async function dropVersion(copy: string): Promise<void> {
  try {
    await rm(copy, { recursive: true, force: true });
    await rmdir(dirname(copy));
  } catch {
    // Other versions lie beside it, or a virus scanner reads this one.
  }
}

/** A file that cannot be looked at just now may still be there. */
async function isThere({ path, changedAt }: FoundFile): Promise<boolean> {
  const now = await stat(path).catch(getErrorCode);
  return typeof now === 'object' ? now.mtimeMs === changedAt : now !== 'ENOENT';
}

/** Keeps the latest versions. One that was just put back in its place can be the oldest, and is still wanted. */
async function dropOldest(versions: string, current: string): Promise<void> {
  const others = (await readdir(versions)).filter((version) => version !== current).sort();
  let bytes = 0;
  for (const [index, version] of [current, ...others.reverse()].entries()) {
    bytes += (await lookAt(join(versions, version)))?.bytes ?? 0;
    if (index >= MAX_VERSIONS || bytes > MAX_BYTES) await dropVersion(join(versions, version));
  }
}

/** Answers where the copy is. Each version is kept once, under the time at which it was saved. */
async function keepVersion(session: SessionInstance, file: FoundFile): Promise<string | undefined> {
  const { path, changedAt, bytes } = file;
  const versions = formerVersionsFolder(session, path);
  const version = `${new Date(changedAt).toISOString().replaceAll(':', '.')} ${basename(path)}`;
  const copy = join(versions, version);
  try {
    if ((await lookAt(copy))?.bytes === bytes) return copy;
    await makeFolder(dirname(versions));
    const isFirst = await makeFolder(versions);
    await copyFile(path, copy, constants.COPYFILE_FICLONE);
    if (!(await isThere(file))) throw new Error('It changed while it was copied');
    if (!isFirst) await dropOldest(versions, version);
    return copy;
  } catch (error) {
    sessionLog.debug(`Could not keep ${path} as it is:`, error);
    await dropVersion(copy);
    return undefined;
  }
}

/** What somebody else than the agent has saved. */
interface KeptVersion extends FoundFile {
  copy: string;
}

const versionOf = ({ path, changedAt }: FoundFile) => `${changedAt} ${path}`;
/** The same also where the document was moved to. */
const contentOf = ({ changedAt, id }: FoundFile) => `${changedAt} ${id}`;

const versionsOf = (files: readonly FoundFile[]) =>
  new Map(files.map((file) => [file.path, versionOf(file)]));

/** Nothing is lost of a text to which something was added, such as the log of a server that the agent has started. */
async function isContinued({ path, copy }: KeptVersion): Promise<boolean> {
  const [now, before] = await Promise.all([path, copy].map((file) => readFile(file).catch(() => undefined)));
  return now !== undefined && before !== undefined && now.subarray(0, before.length).equals(before);
}

/** Another tool than the shell says which file it reads or writes, so the agent knows. */
function isNamedBy({ tool_name, tool_input }: ToolCall, path: string): boolean {
  const name = JSON.stringify(basename(path)).slice(1, -1);
  return tool_name !== 'Bash' && JSON.stringify(tool_input).includes(name);
}

/**
 * Nobody can tell what a command will write. So while the agent works, each version of a document that lies for a moment in
 * one of the chat's places is kept, and a call that changes one in which somebody else has had a hand tells where it is.
 */
export function guardFiles(session: SessionInstance): FileGuard {
  /** By version. What only the agent has written is not among them. */
  const kept = new Map<string, KeptVersion>();
  /** The files of which a version was ever kept. */
  const others = new Set<string>();
  /** By path, the versions of the latest look, and those that the latest call has left. */
  let seen = new Map<string, string>();
  let left = new Map<string, string>();
  let places: readonly Place[] = [];
  let isWatching = false;
  const oneByOne = createLimit(1);
  const inTurn = <Answer>(look: () => Promise<Answer>) => oneByOne(() => askDisk(session, look, PATIENCE_MS));

  async function findFiles(): Promise<FoundFile[]> {
    const files = await findDocuments(places);
    const found = new Set(files.map(({ path }) => path));
    for (const path of listKnownFiles(session).files.keys()) {
      const file = found.has(path) ? undefined : await lookAt(path);
      if (file) files.push(file);
    }
    return files.sort((one, other) => other.changedAt - one.changedAt);
  }

  async function keepAll(isWanted: (file: FoundFile) => boolean): Promise<void> {
    const files = await findFiles();
    let bytes = 0;
    for (const file of files) {
      const version = versionOf(file);
      const isOwn = left.get(file.path) === version && !others.has(file.path);
      if (isOwn || !file.isHere || file.bytes > MAX_BYTES || bytes + file.bytes > MAX_TOTAL_BYTES) continue;
      bytes += file.bytes;
      if (kept.has(version) || !isWanted(file)) continue;
      const copy = await keepVersion(session, file);
      if (!copy) continue;
      kept.set(version, { ...file, copy });
      others.add(file.path);
    }
    seen = versionsOf(files);
  }

  /** Answers by path where the file is as it last was before. Of what only the user has changed, there is no need to. */
  async function findChanges(): Promise<Map<string, string | undefined>> {
    const files = await findFiles();
    const pathsByContent = new Map(files.map((file) => [contentOf(file), file.path]));
    const changes = new Map<string, string | undefined>();
    const now = versionsOf(files);
    for (const [path, version] of now)
      if ((left.get(path) ?? version) !== version && kept.has(version)) changes.set(path, undefined);
    for (const [version, former] of kept) {
      if (now.get(former.path) === version || (await isThere(former))) continue;
      kept.delete(version);
      const movedTo = pathsByContent.get(contentOf(former));
      if (movedTo) others.add(movedTo);
      if (movedTo || (await isContinued(former))) await dropVersion(former.copy);
      else changes.set(former.path, former.copy);
    }
    left = now;
    return changes;
  }

  /** What is not lost needs no copy until the agent works again. */
  async function dropCopies(): Promise<void> {
    await findChanges();
    for (const { copy } of kept.values()) await dropVersion(copy);
    kept.clear();
  }

  /** Others save while a command is at work, too, and commands go on in the background. */
  async function watch(): Promise<void> {
    if (isWatching) return;
    isWatching = true;
    try {
      let pauseMs = LOOK_EVERY_MS;
      while (isSessionActive(session) || session.backgroundTasks.length > 0) {
        await sleep(pauseMs);
        const startedAt = performance.now();
        // A script may still be writing what has not lain there since the look before.
        await inTurn(() => keepAll((file) => seen.get(file.path) === versionOf(file)));
        pauseMs = Math.max(LOOK_EVERY_MS, 20 * (performance.now() - startedAt));
      }
    } finally {
      isWatching = false;
    }
    await inTurn(dropCopies);
  }

  return {
    async beforeCall(call) {
      await inTurn(async () => {
        places = await findPlaces(session, call);
        await keepAll(() => true);
      });
      watch().catch((error) => sessionLog.warn('Could not watch the documents of a chat:', error));
    },
    async afterCall(call) {
      const changes = [...((await inTurn(findChanges)) ?? [])].filter(([path]) => !isNamedBy(call, path));
      if (changes.length === 0) return undefined;
      const notes = changes.map(([path, copy]) =>
        copy ? `${quoteName(path)} was kept as ${quoteName(copy)}` : quoteName(path),
      );
      const text = `Since your call before this one, files have changed, or went, on which the user has worked: ${notes.join('; ')}. Read what you did not change yourself before you rely on it. Where this call has built one anew, or put another in its place, compare the two, and bring back at once what it has undone of the user's; if yours is another document, give it another name. Tell them if you cannot.`;
      return truncateContextContent(text, MAX_NOTE_CHARS);
    },
  };
}
