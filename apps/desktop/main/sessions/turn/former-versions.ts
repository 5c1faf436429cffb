import { createHash } from 'node:crypto';
import { statfs } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { sleep } from '@ostral/core/async/delay';
import { createLimit } from '@ostral/core/async/limit';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { quoteName } from '@ostral/core/text/quoted-text';
import type { FileGuard, ToolCall } from '@ostral/shared/agent/hooks/file-guard';
import { sessionLog } from '@ostral/shared/logging/logger';
import { getFormerVersionsPath } from '@ostral/shared/sessions/session-paths';
import { isSessionActive } from '../session-activity';
import type { SessionInstance } from '../session-instance';
import { askDisk } from './ask-disk';
import { findDocuments, findPlaces, type Place } from './chat-documents';
import { DiskThread, type FoundFile, type KeptFile } from './disk-thread';
import { fileOfCall, ownFolderOf } from './known-files';

const MAX_BYTES = 100 * 1024 * 1024;
/** Of one file. One that another program writes into all the time must not fill the disk. */
const MAX_VERSIONS = 50;
/** Leaves room for the one that the agent was just told of, beside the one that has taken its place. */
const MAX_BYTES_OF_VERSIONS = 3 * MAX_BYTES;
/** Of all that a chat has lost, such as the pictures that each build makes anew. */
const MAX_BYTES_OF_CHAT = 100 * MAX_BYTES;
/** Of all documents as they are, the latest first. */
const MAX_TOTAL_BYTES = 10 * MAX_BYTES;
/** Nor may they fill a disk that is nearly full. */
const MAX_SHARE_OF_FREE_BYTES = 0.1;
/** How long a call waits for large files, or for a share that no longer answers. The engine refuses one that waits a minute. */
const PATIENCE_MS = 3000;
/** Of that, for copies. The rest are made while the command is at work. */
const COPY_MS = 2000;
const LOOK_EVERY_MS = 1000;
/** While a command goes on for hours, in a large folder. */
const MAX_SHARE_OF_TIME = 0.02;
/** A command can change hundreds. */
const MAX_NAMED = 10;
const MAX_FOLDERS = 5;

/** Where the chat keeps what somebody else had written into the files of a folder. */
export function formerVersionsFolder({ workspace, id }: SessionInstance, path: string): string {
  const place = createHash('sha256').update(dirname(path)).digest('hex').slice(0, 8);
  return join(getFormerVersionsPath(workspace.rootPath, id), place);
}

async function findRoom(session: SessionInstance): Promise<number> {
  const disk = await statfs(ownFolderOf(session));
  return Math.min(MAX_TOTAL_BYTES, disk.bavail * disk.bsize * MAX_SHARE_OF_FREE_BYTES);
}

const dropOldest = (disk: DiskThread, { workspace, id }: SessionInstance) =>
  disk.run('dropOldest', {
    folder: getFormerVersionsPath(workspace.rootPath, id),
    maxVersions: MAX_VERSIONS,
    maxBytesOfVersions: MAX_BYTES_OF_VERSIONS,
    maxBytes: MAX_BYTES_OF_CHAT,
  });

/** Two files that were unpacked, or copied with their times, can have the same. */
const versionOf = ({ path, changedAt, bytes }: FoundFile) => `${changedAt} ${bytes} ${path}`;
/** The same also where the document was moved to. */
const contentOf = ({ changedAt, bytes, id }: FoundFile) => `${changedAt} ${bytes} ${id}`;

const versionsOf = (files: readonly FoundFile[]) =>
  new Map(files.map((file) => [file.path, versionOf(file)]));

/** Another tool than the shell says which file it reads or writes, so the agent knows. */
function isNamedBy(session: SessionInstance, { tool_name, tool_input }: ToolCall, path: string): boolean {
  const name = JSON.stringify(basename(path)).slice(1, -1);
  const isNamed =
    JSON.stringify(tool_input).includes(name) ||
    fileOfCall(session, tool_name, fieldsOf(tool_input)) === path;
  return tool_name !== 'Bash' && isNamed;
}

/** The first by name, and how many there are in which folders. */
function describe(changes: [path: string, copy?: string][]): string {
  const notes = changes
    .slice(0, MAX_NAMED)
    .map(([path, copy]) =>
      copy
        ? `${quoteName(path)} was kept as ${quoteName(copy)}`
        : `${quoteName(path)}, of which there is no copy`,
    );
  const folders = [...Map.groupBy(changes.slice(MAX_NAMED), ([path]) => dirname(path))];
  for (const [folder, others] of folders.slice(0, MAX_FOLDERS)) {
    const [copy] = others.flatMap(([, copy]) => copy ?? []);
    const kept = copy ? `, kept in ${quoteName(dirname(copy))}, each behind its time and size` : '';
    notes.push(`${others.length} more in ${quoteName(folder)}${kept}`);
  }
  if (folders.length > MAX_FOLDERS) notes.push(`others in ${folders.length - MAX_FOLDERS} more folders`);
  return notes.join('; ');
}

/**
 * Nobody can tell what a command will write. So while the agent works, each version of a document that lies for a moment in
 * one of the chat's places is kept, and a call that changes one in which somebody else has had a hand tells where it is.
 */
export function guardFiles(session: SessionInstance): FileGuard {
  const kept = new Map<string, KeptFile>();
  /** Where those are as they were that have changed, by path, until the agent hears of it. Some could not be kept. */
  const untold = new Map<string, string | undefined>();
  /** The documents in which somebody else has had a hand: what a call finds, and no call before it has left. */
  const others = new Set<string>();
  /** Of all others, by path, the version that the latest call has left. */
  const own = new Map<string, string>();
  /** By path, the versions of the latest look. */
  let seen = new Map<string, string>();
  /** The same before the latest call. */
  let found = new Map<string, string>();
  let places: readonly Place[] = [];
  /** For copies. */
  let room: number | undefined;
  /** The calls before which the documents were looked at. */
  const atWork = new Set<string>();
  let isWatching = false;
  const oneByOne = createLimit(1);
  const inTurn = <Answer>(look: (disk: DiskThread) => Promise<Answer>) =>
    oneByOne(() => askDisk(session, look, PATIENCE_MS));

  const isOwn = (file: FoundFile) => own.get(file.path) === versionOf(file);

  function addOthers(files: readonly FoundFile[]): void {
    for (const { path } of files) {
      others.add(path);
      own.delete(path);
    }
  }

  /** What the call has left of documents that only the agent has written. */
  async function addOwn(disk: DiskThread, files: readonly FoundFile[]): Promise<void> {
    const unneeded = files.flatMap((file) => {
      if (others.has(file.path)) return [];
      const version = versionOf(file);
      own.set(file.path, version);
      const copy = kept.get(version)?.copy;
      kept.delete(version);
      return copy ?? [];
    });
    await disk.run('drop', unneeded);
  }

  async function findFiles(disk: DiskThread): Promise<FoundFile[]> {
    const files = await findDocuments(disk, places);
    addOthers(files.filter(({ isOpen }) => isOpen));
    return files;
  }

  async function keepAll(disk: DiskThread, files: readonly FoundFile[]): Promise<void> {
    const wanted = files.filter(
      (file) => !isOwn(file) && !kept.has(versionOf(file)) && file.isHere && file.bytes <= MAX_BYTES,
    );
    const originals = wanted.map((file) => ({ ...file, copies: formerVersionsFolder(session, file.path) }));
    room ??= await findRoom(session);
    const copied = await disk.run('copy', { files: originals, room, ms: COPY_MS });
    room = copied.room;
    for (const file of copied.kept) kept.set(versionOf(file), file);
  }

  async function findChanges(
    disk: DiskThread,
    files: readonly FoundFile[],
    changes: Map<string, string | undefined>,
  ): Promise<void> {
    const pathsByContent = new Map(files.map((file) => [contentOf(file), file.path]));
    const now = versionsOf(files);
    for (const [path, version] of found)
      if (!kept.has(version) && own.get(path) !== version && now.get(path) !== version)
        changes.set(path, undefined);
    const changed = [...kept.values()].filter((file) => now.get(file.path) !== versionOf(file));
    const states = await disk.run('compare', changed);
    const unneeded: string[] = [];
    for (const [index, former] of changed.entries()) {
      if (states[index] === 'there') continue;
      kept.delete(versionOf(former));
      const movedTo = pathsByContent.get(contentOf(former));
      if (movedTo) others.add(movedTo);
      if (movedTo || states[index] === 'continued') unneeded.push(former.copy);
      else changes.set(former.path, former.copy);
    }
    found = now;
    await disk.run('drop', unneeded);
  }

  /** What is not lost needs no copy until the agent works again. */
  async function dropCopies(disk: DiskThread): Promise<boolean> {
    // Since the last call only the user has changed something, unless one was stopped.
    await findChanges(disk, await findFiles(disk), atWork.size > 0 ? untold : new Map());
    atWork.clear();
    await disk.run(
      'drop',
      [...kept.values()].map(({ copy }) => copy),
    );
    kept.clear();
    room = undefined;
    await dropOldest(disk, session);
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
        await inTurn(async (disk) => {
          const files = await findFiles(disk);
          // A script may still be writing what has not lain there since the look before.
          await keepAll(
            disk,
            files.filter((file) => seen.get(file.path) === versionOf(file)),
          );
          seen = versionsOf(files);
          await dropOldest(disk, session);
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
      await inTurn(async (disk) => {
        places = await findPlaces(session, call);
        const files = await findFiles(disk);
        addOthers(files.filter((file) => !isOwn(file)));
        atWork.add(call.tool_use_id);
        await keepAll(disk, files);
        seen = versionsOf(files);
        found = seen;
      });
      watch().catch((error) => sessionLog.warn('Could not watch the documents of a chat:', error));
    },
    async afterCall(call) {
      await inTurn(async (disk) => {
        const files = await findFiles(disk);
        await findChanges(disk, files, untold);
        if (atWork.delete(call.tool_use_id)) await addOwn(disk, files);
      });
      const changes = [...untold].filter(([path]) => !isNamedBy(session, call, path));
      untold.clear();
      if (changes.length === 0) return undefined;
      return `Since your call before this one, files have changed, or went, on which somebody else may have worked: ${describe(changes)}. Where a command of yours has done that, compare the two, and bring back at once what it has undone of the user's; if yours is another document, give it another name. Tell them if you cannot. Where all of it was your own, or a build makes it, there is nothing to do. Read what you did not change yourself before you rely on it.`;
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

/** Those of turns that the application ended in. */
export async function dropUnneededCopies(sessions: readonly SessionInstance[]): Promise<void> {
  const chats = sessions.map(({ workspace, id }) => getFormerVersionsPath(workspace.rootPath, id));
  await new DiskThread().run('dropUnneeded', chats);
}
