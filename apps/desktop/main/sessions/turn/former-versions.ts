import { createHash } from 'node:crypto';
import { constants } from 'node:fs';
import { access, copyFile, mkdir, readdir, readFile, rm, rmdir, stat, statfs } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { sleep } from '@ostral/core/async/delay';
import { createLimit } from '@ostral/core/async/limit';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { quoteName } from '@ostral/core/text/quoted-text';
import type { FileGuard, ToolCall } from '@ostral/shared/agent/hooks/file-guard';
import { sessionLog } from '@ostral/shared/logging/logger';
import { getFormerVersionsPath } from '@ostral/shared/sessions/session-paths';
import { isSessionActive } from '../session-activity';
import type { SessionInstance } from '../session-instance';
import { askDisk } from './ask-disk';
import { type FoundFile, findDocuments, findPlaces, lookAt, type Place } from './chat-documents';
import { fileOfCall, ownFolderOf } from './known-files';

const MAX_BYTES = 100 * 1024 * 1024;
/** Of one file. One that another program writes into all the time must not fill the disk. */
const MAX_VERSIONS = 50;
/** Leaves room for the one that the agent was just told of, beside the one that has taken its place. */
const MAX_BYTES_OF_VERSIONS = 3 * MAX_BYTES;
/** Of all that a chat has lost, such as the pictures that each build makes anew. */
const MAX_BYTES_OF_CHAT = 10 * MAX_BYTES;
/** Of all documents as they are, the latest first. */
const MAX_TOTAL_BYTES = 5 * MAX_BYTES;
/** Nor may they fill a disk that is nearly full. */
const MAX_SHARE_OF_FREE_BYTES = 0.1;
/** How long a call waits for large files, or for a share that no longer answers. The engine refuses one that waits a minute. */
const PATIENCE_MS = 3000;
const LOOK_EVERY_MS = 1000;
/** While a command goes on for hours, in a large folder. */
const MAX_SHARE_OF_TIME = 0.02;
/** A command such as "git checkout" can change hundreds. */
const MAX_NAMED = 10;

/** Where the chat keeps what somebody else had written into a file. */
export function formerVersionsFolder({ workspace, id }: SessionInstance, path: string): string {
  const place = createHash('sha256').update(path).digest('hex').slice(0, 8);
  return join(getFormerVersionsPath(workspace.rootPath, id), place);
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
async function isThere({ path, changedAt, bytes }: FoundFile): Promise<boolean> {
  const now = await stat(path).catch(getErrorCode);
  return typeof now === 'object' ? now.mtimeMs === changedAt && now.size === bytes : now !== 'ENOENT';
}

/** Keeps the latest versions. One that was just put back in its place can be the oldest, and is still wanted. */
async function dropOldest(versions: string, current: string): Promise<void> {
  const others = (await readdir(versions)).filter((version) => version !== current).sort();
  let bytes = 0;
  for (const [index, version] of [current, ...others.reverse()].entries()) {
    bytes += (await lookAt(join(versions, version)))?.bytes ?? 0;
    if (index >= MAX_VERSIONS || bytes > MAX_BYTES_OF_VERSIONS) await dropVersion(join(versions, version));
  }
}

/** Answers where the copy is. Each version is kept once, under the time at which it was saved and its size. */
async function keepVersion(session: SessionInstance, file: FoundFile): Promise<string | undefined> {
  const { path, changedAt, bytes } = file;
  const versions = formerVersionsFolder(session, path);
  const version = `${new Date(changedAt).toISOString().replaceAll(':', '.')} ${bytes} ${basename(path)}`;
  const copy = join(versions, version);
  try {
    if ((await lookAt(copy))?.bytes === bytes) return copy;
    // The chat may have been deleted meanwhile.
    await access(ownFolderOf(session));
    const isFirst = (await mkdir(versions, { recursive: true })) !== undefined;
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

async function dropOldestOfChat({ workspace, id }: SessionInstance): Promise<void> {
  const folder = getFormerVersionsPath(workspace.rootPath, id);
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  const copies: { path: string; size: number; ctimeMs: number }[] = [];
  for (const entry of entries) {
    const path = join(entry.parentPath, entry.name);
    const found = entry.isFile() ? await stat(path).catch(() => undefined) : undefined;
    if (found) copies.push({ path, size: found.size, ctimeMs: found.ctimeMs });
  }
  let bytes = 0;
  for (const { path, size } of copies.sort((one, other) => other.ctimeMs - one.ctimeMs)) {
    bytes += size;
    if (bytes > MAX_BYTES_OF_CHAT) await dropVersion(path);
  }
}

async function findRoom(session: SessionInstance): Promise<number> {
  const disk = await statfs(ownFolderOf(session)).catch(() => undefined);
  return Math.min(MAX_TOTAL_BYTES, disk ? disk.bavail * disk.bsize * MAX_SHARE_OF_FREE_BYTES : 0);
}

interface KeptVersion extends FoundFile {
  copy: string;
}

/** Two files that were unpacked, or copied with their times, can have the same. */
const versionOf = ({ path, changedAt, bytes }: FoundFile) => `${changedAt} ${bytes} ${path}`;
/** The same also where the document was moved to. */
const contentOf = ({ changedAt, bytes, id }: FoundFile) => `${changedAt} ${bytes} ${id}`;

const versionsOf = (files: readonly FoundFile[]) =>
  new Map(files.map((file) => [file.path, versionOf(file)]));

/** Nothing is lost of a text to which something was added, such as the log of a server that the agent has started. */
async function isContinued({ path, copy, bytes }: KeptVersion): Promise<boolean> {
  if (((await lookAt(path))?.bytes ?? 0) < bytes) return false;
  const [now, before] = await Promise.all([path, copy].map((file) => readFile(file).catch(() => undefined)));
  return now !== undefined && before !== undefined && now.subarray(0, before.length).equals(before);
}

/** Another tool than the shell says which file it reads or writes, so the agent knows. */
function isNamedBy(session: SessionInstance, { tool_name, tool_input }: ToolCall, path: string): boolean {
  const name = JSON.stringify(basename(path)).slice(1, -1);
  const isNamed =
    JSON.stringify(tool_input).includes(name) ||
    fileOfCall(session, tool_name, fieldsOf(tool_input)) === path;
  return tool_name !== 'Bash' && isNamed;
}

/**
 * Nobody can tell what a command will write. So while the agent works, each version of a document that lies for a moment in
 * one of the chat's places is kept, and a call that changes one in which somebody else has had a hand tells where it is.
 */
export function guardFiles(session: SessionInstance): FileGuard {
  const kept = new Map<string, KeptVersion>();
  /** Where those are as they were that have changed, by path, until the agent hears of it. */
  const untold = new Map<string, string>();
  /** The documents in which somebody else has had a hand: what a call finds, and no call before it has left. */
  const others = new Set<string>();
  /** Of all others, by path, the version that the latest call has left. */
  const own = new Map<string, string>();
  /** By path, the versions of the latest look. */
  let seen = new Map<string, string>();
  let places: readonly Place[] = [];
  /** The calls before which the documents were looked at. */
  const atWork = new Set<string>();
  let isWatching = false;
  const oneByOne = createLimit(1);
  const inTurn = <Answer>(look: () => Promise<Answer>) => oneByOne(() => askDisk(session, look, PATIENCE_MS));

  const isOwn = (file: FoundFile) => own.get(file.path) === versionOf(file);

  function addOthers(files: readonly FoundFile[]): void {
    for (const { path } of files) {
      others.add(path);
      own.delete(path);
    }
  }

  /** What the call has left of documents that only the agent has written. */
  async function addOwn(files: readonly FoundFile[]): Promise<void> {
    for (const file of files) {
      if (others.has(file.path)) continue;
      const version = versionOf(file);
      own.set(file.path, version);
      const copy = kept.get(version)?.copy;
      kept.delete(version);
      if (copy) await dropVersion(copy);
    }
  }

  /** The latest first. */
  async function findFiles(): Promise<FoundFile[]> {
    const files = await findDocuments(places);
    addOthers(files.filter(({ isOpen }) => isOpen));
    return files.sort((one, other) => other.changedAt - one.changedAt);
  }

  async function keepAll(files: readonly FoundFile[]): Promise<void> {
    let room = await findRoom(session);
    for (const file of files) {
      const version = versionOf(file);
      if (isOwn(file) || !file.isHere || file.bytes > Math.min(MAX_BYTES, room)) continue;
      room -= file.bytes;
      const copy = kept.has(version) ? undefined : await keepVersion(session, file);
      if (copy) kept.set(version, { ...file, copy });
    }
  }

  async function findChanges(files: readonly FoundFile[], changes: Map<string, string>): Promise<void> {
    const pathsByContent = new Map(files.map((file) => [contentOf(file), file.path]));
    const now = versionsOf(files);
    for (const [version, former] of kept) {
      if (now.get(former.path) === version || (await isThere(former))) continue;
      kept.delete(version);
      const movedTo = pathsByContent.get(contentOf(former));
      if (movedTo) others.add(movedTo);
      if (movedTo || (await isContinued(former))) await dropVersion(former.copy);
      else changes.set(former.path, former.copy);
    }
  }

  /** What is not lost needs no copy until the agent works again. */
  async function dropCopies(): Promise<boolean> {
    // Since the last call only the user has changed something, unless one was stopped.
    await findChanges(await findFiles(), atWork.size > 0 ? untold : new Map());
    atWork.clear();
    for (const { copy } of kept.values()) await dropVersion(copy);
    kept.clear();
    await dropOldestOfChat(session);
    return true;
  }

  /** Others save while a command is at work, too, and commands go on in the background. */
  async function watch(): Promise<void> {
    if (isWatching) return;
    isWatching = true;
    try {
      let nextLookAt = 0;
      while (isSessionActive(session) || session.backgroundTasks.length > 0) {
        await sleep(LOOK_EVERY_MS);
        const startedAt = performance.now();
        // The agent may wait for its user for hours.
        if (startedAt < nextLookAt || (atWork.size === 0 && session.backgroundTasks.length === 0)) continue;
        await inTurn(async () => {
          const files = await findFiles();
          // A script may still be writing what has not lain there since the look before.
          await keepAll(files.filter((file) => seen.get(file.path) === versionOf(file)));
          seen = versionsOf(files);
        });
        const endedAt = performance.now();
        nextLookAt = endedAt + (endedAt - startedAt) / MAX_SHARE_OF_TIME;
      }
    } finally {
      isWatching = false;
    }
    // A slow disk may still be at work on them.
    while (!isSessionActive(session) && !(await inTurn(dropCopies))) await sleep(LOOK_EVERY_MS);
  }

  return {
    async beforeCall(call) {
      await inTurn(async () => {
        places = await findPlaces(session, call);
        const files = await findFiles();
        addOthers(files.filter((file) => !isOwn(file)));
        atWork.add(call.tool_use_id);
        await keepAll(files);
        seen = versionsOf(files);
      });
      watch().catch((error) => sessionLog.warn('Could not watch the documents of a chat:', error));
    },
    async afterCall(call) {
      await inTurn(async () => {
        const files = await findFiles();
        await findChanges(files, untold);
        if (atWork.delete(call.tool_use_id)) await addOwn(files);
      });
      const changes = [...untold].filter(([path]) => !isNamedBy(session, call, path));
      untold.clear();
      if (changes.length === 0) return undefined;
      const notes = changes
        .slice(0, MAX_NAMED)
        .map(([path, copy]) => `${quoteName(path)} was kept as ${quoteName(copy)}`);
      const { workspace, id } = session;
      if (changes.length > MAX_NAMED)
        notes.push(
          `${changes.length - MAX_NAMED} more were kept under their names in the folders of ${quoteName(getFormerVersionsPath(workspace.rootPath, id))}`,
        );
      return `Since your call before this one, files have changed, or went, on which somebody else may have worked: ${notes.join('; ')}. Where a command of yours has done that, compare the two, and bring back at once what it has undone of the user's; if yours is another document, give it another name. Tell them if you cannot. Where all of it was your own, or a build makes it, there is nothing to do. Read what you did not change yourself before you rely on it.`;
    },
  };
}

const guards = new WeakMap<SessionInstance, FileGuard>();

/** It outlives the agents of the chat, and knows what they have written. */
export function fileGuardOf(session: SessionInstance): FileGuard {
  const guard = guards.get(session) ?? guardFiles(session);
  guards.set(session, guard);
  return guard;
}
