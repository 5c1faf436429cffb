import { existsSync, readdirSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname } from 'node:path';
import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { quoteName } from '@ostral/core/text/quoted-text';
import { timeOfChange } from '@ostral/core/text/time-of-change';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { askDisk } from './ask-disk';
import { findDocuments, findPlaces, type Place } from './chat-documents';
import type { DiskThread } from './disk-thread';
import { formerVersionsFolder } from './former-versions';
import { type KnownFile, listKnownFiles, ownFolderOf, placeOfVersion } from './known-files';
import { type ChangedFile, describeReadableVersion } from './readable-versions';

/** How long a message waits for the disks of its files. */
const PATIENCE_MS = 1000;
/** So that the text does not end before it says what to do. */
const MAX_NAMED = 40;

const latestFirst = (files: readonly ChangedFile[]) =>
  files.toSorted((one, other) => other.changedAt - one.changedAt);

const isNews = ({ since, pauses = [] }: KnownFile, changedAt: number) =>
  changedAt > since || pauses.some(({ from, to }) => changedAt > from && changedAt < to);

/** The times of the known files when the latest turn ended. */
const timesAtEnd = new WeakMap<SessionInstance, Map<string, number>>();

/** A copy that takes a file's place later brings its own time along, which can be an earlier one. */
export async function noteFileTimes(session: SessionInstance): Promise<void> {
  const times = new Map<string, number>();
  timesAtEnd.set(session, times);
  await askDisk(
    session,
    async () => {
      for (const [path, file] of listKnownFiles(session).files) {
        const { mtimeMs } = (await stat(path).catch(() => undefined)) ?? {};
        // What the user has changed during the turn is news to the agent.
        if (mtimeMs !== undefined && !isNews(file, mtimeMs)) times.set(path, mtimeMs);
      }
    },
    PATIENCE_MS,
  );
}

/** A command or a search has shown the agent what is in a file that it names, as a script does that opens a spreadsheet. */
function findNamesInCalls({ entries }: SessionInstance): (path: string) => boolean {
  const calls = entries.flatMap(blocksOf).filter(({ type }) => type === 'tool_use');
  const text = JSON.stringify(calls).replaceAll('\\\\ ', ' ').normalize();
  return (path) => text.includes(basename(path).normalize());
}

/** As far as the disks tell in time: the known files that have changed since, and then any others in the chat's folders. */
async function findChangedFiles(session: SessionInstance): Promise<ChangedFile[]> {
  const known: ChangedFile[] = [];
  const others: ChangedFile[] = [];
  let isOver = false;
  async function look(disk: DiskThread): Promise<void> {
    const { files, readVersions, lastCallAt } = listKnownFiles(session);
    // One by one: a share that is out of reach holds each look for long.
    for (const [path, file] of [...files].sort(([, one], [, other]) => other.since - one.since)) {
      const found = await stat(path).catch(() => undefined);
      if (isOver) return;
      if (!found?.isFile()) continue;
      const { mtimeMs: changedAt, size: bytes } = found;
      if (readVersions.has(placeOfVersion(path, changedAt))) continue;
      const modifiedAt = file.modifiedAt ?? timesAtEnd.get(session)?.get(path);
      if (modifiedAt === undefined ? isNews(file, changedAt) : changedAt !== modifiedAt)
        known.push({ path, changedAt, bytes });
    }
    if (lastCallAt === 0) return;
    const places = (await findPlaces(session)).filter(
      ({ folder }) => !pathStartsWith(folder, ownFolderOf(session)),
    );
    const isNamed = findNamesInCalls(session);
    const seen = new Set(files.keys());
    // What is new in the home folder, or beside a single file, is mostly another's business.
    const isOwn = ({ folder, isWhole }: Place) => isWhole && folder !== homedir();
    for (const areOwn of [true, false]) {
      const found = await findDocuments(
        disk,
        places.filter((place) => isOwn(place) === areOwn),
      );
      if (isOver) return;
      for (const file of found) {
        if (file.changedAt <= lastCallAt || seen.has(file.path)) continue;
        seen.add(file.path);
        if (isNamed(file.path)) known.push(file);
        else if (areOwn) others.push(file);
      }
    }
  }
  await askDisk(session, look, PATIENCE_MS);
  isOver = true;
  // The turn that begins may change them, and end without a note.
  timesAtEnd.delete(session);
  return [...latestFirst(known), ...latestFirst(others)];
}

const isGone = async (path: string) => (await stat(path).catch(getErrorCode)) === 'ENOENT';

/** When the folder changed in which a file was. That of a folder that is gone, too, is the one above it. */
async function folderChangedAt(path: string): Promise<number> {
  const folder = dirname(path);
  if (folder === path) return Date.now();
  return (await stat(folder).catch(() => undefined))?.mtimeMs ?? folderChangedAt(folder);
}

/** Whatever went before the agent's latest call, it has heard of, or has taken away itself, if it has not linked to it since. */
async function findGoneFiles(session: SessionInstance): Promise<string[]> {
  const { files, handedOver, lastCallAt } = listKnownFiles(session);
  const gone: string[] = [];
  for (const [path, { latest }] of handedOver)
    if (files.has(path) && (await isGone(path)))
      if (Math.max(latest, await folderChangedAt(path)) > lastCallAt) gone.push(path);
  return gone;
}

/** The engine tells its agent only of changed texts that it has written itself. */
export async function describeChangedFiles(
  { services }: SessionContext,
  session: SessionInstance,
): Promise<OstralContextBlock[]> {
  const changed = await findChangedFiles(session);
  const gone = (await askDisk(session, () => findGoneFiles(session), PATIENCE_MS)) ?? [];
  const describe = (path: string, ...notes: string[]) => {
    const versions = formerVersionsFolder(session, path);
    if (existsSync(versions) && readdirSync(versions).some((name) => name.includes(` ${basename(path)}`)))
      notes.push(`former versions in ${quoteName(versions)}`);
    return notes.length > 0 ? `${quoteName(path)} (${notes.join('; ')})` : quoteName(path);
  };
  const texts: string[] = [];
  if (gone.length > 0)
    texts.push(
      `These files that you handed over, or had as memories, are no longer where they were: ${gone.map((path) => describe(path)).join(', ')}. The user may have deleted, moved or renamed them, or their disk may not be connected. Do not make one anew unless they want it back, and no longer go by a memory that is gone.`,
    );
  if (changed.length > 0) {
    const files = await Promise.all(
      changed.slice(0, MAX_NAMED).map(async (file) => {
        const version = await describeReadableVersion(services.build, session, file);
        return describe(
          file.path,
          `now dated ${timeOfChange(file.changedAt)}`,
          ...(version ? [version] : []),
        );
      }),
    );
    if (changed.length > MAX_NAMED) files.push(`and ${changed.length - MAX_NAMED} more`);
    texts.push(
      `The user, or you, changed these files after they were attached, or after you last read, wrote or handed them over: ${files.join(', ')}. Read them again where they lie, or their readable versions, before you rely on what you know of them. A newer version of the same document, as when the user has corrected a letter, is the one to work with, also in place of an attached copy. Where another document has taken the name, such as the next month's statement, the attached copy is still what the user sent.`,
    );
  }
  return texts.length > 0 ? [createOstralContextBlock('changed_files', texts.join('\n'))] : [];
}
