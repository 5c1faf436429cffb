import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { createLimit } from '@ostral/core/async/limit';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { FILE_ATTACHMENT_LIMITS } from '@ostral/core/files/file-attachment';
import { getFileType } from '@ostral/core/files/file-type';
import { toStorableFileName } from '@ostral/core/files/storable-file-name';
import { quoteName } from '@ostral/core/text/quoted-text';
import { UNREADABLE_REASONS } from '@ostral/core/transcript/unreadable-reason';
import { SHOWN_NAME } from '../../attachments/prepare-image';
import { storeReadableVersion } from '../../attachments/store-attachment';
import type { RunningBuild } from '../../runtime/runtime-paths';
import type { SessionInstance } from '../session-instance';
import { ownFolderOf } from './known-files';

/** How long a message waits for them, and the agent for that of a file which it reads. The others are made meanwhile. */
const PATIENCE_MS = 1000;
export const READER_PATIENCE_MS = 10_000;
/** Each can take much memory. */
const someAtOnce = createLimit(4);
/** A share that is out of reach would hold all the threads that read files. */
const oneByOne = createLimit(1);

export interface ChangedFile {
  path: string;
  changedAt: number;
  bytes: number;
}

interface Note {
  changedAt: number;
  text: Promise<string>;
}

/** What there is to say of each changed file, until it changes again. */
const notes = new WeakMap<SessionInstance, Map<string, Note>>();

/** In the chat's folder, by the path of the file and its time. */
function versionPath(session: SessionInstance, { path, changedAt }: ChangedFile): string {
  const place = createHash('sha256').update(path).digest('hex').slice(0, 8);
  const name = `${toStorableFileName(basename(path))}.${getFileType(path) === 'image' ? 'jpg' : 'md'}`;
  return join(ownFolderOf(session), '.readable-versions', place, `${Math.floor(changedAt)}`, name);
}

async function makeVersion(app: RunningBuild, session: SessionInstance, file: ChangedFile): Promise<string> {
  const type = getFileType(file.path);
  // The agent reads most pictures itself, and a long log in parts.
  const isLong = type !== 'office' && file.bytes > FILE_ATTACHMENT_LIMITS.MAX_FILE_SIZE;
  if (isLong || SHOWN_NAME.test(file.path)) return '';
  const version = versionPath(session, file);
  const folder = dirname(version);
  await rm(dirname(folder), { recursive: true, force: true });
  const content = await oneByOne(() => readFile(file.path));
  const { markdownPath, unreadable } = await storeReadableVersion(
    app,
    { type, name: basename(file.path) },
    content,
    async (text) => {
      if (!existsSync(ownFolderOf(session))) throw new Error('The chat has been deleted');
      await mkdir(folder, { recursive: true });
      await writeFile(version, text);
      return version;
    },
  );
  if (unreadable) return UNREADABLE_REASONS[unreadable];
  if (!markdownPath) return '';
  // The agent reads a PDF itself, but for what people have noted on it.
  return `${type === 'pdf' ? 'notes on its pages' : 'readable version'}: ${quoteName(markdownPath)}`;
}

/** What the agent reads in place of a changed file, as it does of an attached one, or why there is nothing. */
export async function describeReadableVersion(
  app: RunningBuild,
  session: SessionInstance,
  file: ChangedFile,
  patienceMs = PATIENCE_MS,
): Promise<string> {
  const { path, changedAt } = file;
  const known = notes.get(session) ?? new Map<string, Note>();
  notes.set(session, known);
  let note = known.get(path);
  if (note?.changedAt !== changedAt) {
    const text = someAtOnce(() => makeVersion(app, session, file)).catch(() => {
      known.delete(path);
      return 'cannot be read just now, perhaps because a program has it open';
    });
    note = { changedAt, text };
    known.set(path, note);
  }
  const text = await withDeadline(note.text, patienceMs);
  if (text !== undefined) return text;
  return ['office', 'image'].includes(getFileType(path))
    ? `readable version, within a minute: ${quoteName(versionPath(session, file))}`
    : '';
}
