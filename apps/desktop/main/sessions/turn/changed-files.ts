import { existsSync, readdirSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname } from 'node:path';
import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { getFileType } from '@ostral/core/files/file-type';
import { quoteName } from '@ostral/core/text/quoted-text';
import { timeOfChange } from '@ostral/core/text/time-of-change';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { askDisk } from './ask-disk';
import { findDocuments, findNamed, findPlaces, type Place } from './chat-documents';
import { type DiskThread, nameForCopy } from './disk-thread';
import { formerVersionsFolder } from './former-versions';
import {
  type Call,
  engineFolderOf,
  type KnownFile,
  type KnownFiles,
  listKnownFiles,
  ownFolderOf,
  placeOfVersion,
} from './known-files';
import { type ChangedFile, describeReadableVersion } from './readable-versions';

/** How long a message waits for the disks of its files. */
const PATIENCE_MS = 1000;
/** So that the text does not end before it says what to do. */
const MAX_NAMED = 40;

const latestFirst = (files: readonly ChangedFile[]) =>
  files.toSorted((one, other) => other.changedAt - one.changedAt);

const nameOf = (path: string) => basename(path).normalize().toLowerCase();

/** As a command names what it makes, shows or takes away. */
const isNamedIn = (session: SessionInstance, { input }: Call, path: string) =>
  input !== undefined && findNamed(input, engineFolderOf(session)).names.includes(nameOf(path));

const isDuring = ({ startedAt, endedAt }: Call, time: number) => startedAt <= time && time <= endedAt;

/**
 * Whether the agent has yet to learn what is in a file that it knows. It has seen what was there at its latest look, and what
 * its own calls have changed.
 */
function isNews(session: SessionInstance, known: KnownFiles, path: string, changedAt: number): boolean {
  const file = known.files.get(path);
  const atEnd = knownAtEnd.get(session)?.get(path);
  const { since = 0, modifiedAt } = atEnd && file && atEnd.since > file.since ? atEnd : (file ?? {});
  // A program that syncs files can round their times.
  if (modifiedAt !== undefined && Math.abs(changedAt - modifiedAt) < 1) return false;
  // A copy that takes a file's place brings its own time along, which can be an earlier one.
  if (changedAt <= (modifiedAt ?? since)) return modifiedAt !== undefined;
  const isOwn = known.calls.some((call) => isDuring(call, changedAt));
  // To hear once what a formatter has done is enough.
  if (isOwn && changedAt <= Math.max(known.toldAt, known.handedOver.get(path) ?? 0)) return false;
  // Of what others had changed before a command that names the file, the agent must have been told.
  return !known.calls.some(
    (call) =>
      changedAt <= call.endedAt && (isOwn || changedAt < call.toldAt) && isNamedIn(session, call, path),
  );
}

/** The files that the agent knew when the latest turn ended. */
const knownAtEnd = new WeakMap<SessionInstance, Map<string, KnownFile>>();

export async function noteKnownFiles(session: SessionInstance): Promise<void> {
  const noted = new Map<string, KnownFile>();
  knownAtEnd.set(session, noted);
  await askDisk(
    session,
    async () => {
      const known = listKnownFiles(session);
      for (const path of known.files.keys()) {
        const { mtimeMs: modifiedAt } = (await stat(path).catch(() => undefined)) ?? {};
        // What the user has changed during the turn is news to the agent.
        if (modifiedAt !== undefined && !isNews(session, known, path, modifiedAt))
          noted.set(path, { since: Date.now(), modifiedAt });
      }
    },
    PATIENCE_MS,
  );
}

/** As far as the disks tell in time: the known files that have changed since, and then any others in the chat's folders. */
async function findChangedFiles(session: SessionInstance): Promise<ChangedFile[]> {
  const changed: ChangedFile[] = [];
  const others: ChangedFile[] = [];
  let isOver = false;
  async function look(disk: DiskThread): Promise<void> {
    const known = listKnownFiles(session);
    const { files, readVersions, lastCallAt, toldAt } = known;
    // One by one: a share that is out of reach holds each look for long.
    for (const [path] of [...files].sort(([, one], [, other]) => other.since - one.since)) {
      const found = await stat(path).catch(() => undefined);
      if (isOver) return;
      if (!found?.isFile()) continue;
      const { mtimeMs: changedAt, size: bytes } = found;
      if (readVersions.has(placeOfVersion(path, changedAt))) continue;
      if (isNews(session, known, path, changedAt)) changed.push({ path, changedAt, bytes });
    }
    if (lastCallAt === 0) return;
    const places = (await findPlaces(session)).filter(
      ({ folder }) => !pathStartsWith(folder, ownFolderOf(session)),
    );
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
        if (places[0]?.names.has(nameOf(file.path))) changed.push(file);
        else if (areOwn && file.changedAt > toldAt) others.push(file);
      }
    }
  }
  await askDisk(session, look, PATIENCE_MS);
  isOver = true;
  // The turn that begins may change them, and end without a note.
  knownAtEnd.delete(session);
  return [...latestFirst(changed), ...latestFirst(others)];
}

/** Not of "New offer.docx" for "offer.docx". Each stands behind its time and size. */
const isVersionOf = (path: string, version: string) =>
  version.replace(/^\S+ \d+ |\.kept$/g, '') === nameForCopy(basename(path));

const isGone = async (path: string) => (await stat(path).catch(getErrorCode)) === 'ENOENT';

/** When the folder changed in which a file was. That of a folder that is gone, too, is the one above it. */
async function folderChangedAt(path: string): Promise<number> {
  const folder = dirname(path);
  if (folder === path) return Date.now();
  return (await stat(folder).catch(() => undefined))?.mtimeMs ?? folderChangedAt(folder);
}

/** Whatever went before the agent's latest call, it has heard of, or has taken away itself, if it has not linked to it since. */
async function findGoneFiles(session: SessionInstance): Promise<string[]> {
  const { files, handedOver, calls, lastCallAt } = listKnownFiles(session);
  const gone: string[] = [];
  for (const [path, handedOverAt] of handedOver) {
    if (!files.has(path) || !(await isGone(path))) continue;
    const goneAt = await folderChangedAt(path);
    const isOwn = calls.some((call) => isDuring(call, goneAt) && isNamedIn(session, call, path));
    if (!isOwn && Math.max(handedOverAt, goneAt) > lastCallAt) gone.push(path);
  }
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
    if (existsSync(versions) && readdirSync(versions).some((version) => isVersionOf(path, version)))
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
        // Dozens of new photos would take minutes. The agent gets those that it reads.
        const version =
          getFileType(file.path) !== 'image' &&
          (await describeReadableVersion(services.build, session, file));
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
