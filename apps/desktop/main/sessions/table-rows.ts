import { createHash } from 'node:crypto';
import { existsSync, type Stats } from 'node:fs';
import { mkdir, readFile, rm, stat, utimes } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { textOf } from '@ostral/core/files/decode-text';
import { formatExactJson } from '@ostral/core/json/exact-json';
import { cellOf } from '@ostral/core/tables/cell-value';
import {
  parseDataTableFile,
  parseDataTableSpec,
  resolveDataTable,
} from '@ostral/core/tables/data-table-spec';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isSessionFileRef } from '@ostral/core/transcript/session-file-ref';
import { saveCopy } from '@ostral/host/save-copy';
import { findFolder, isOutOfReach } from '@ostral/shared/files/folder-reach';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { getSessionPath, getTableFilesPath } from '@ostral/shared/sessions/session-paths';
import { findReadableFile } from '../attachments/own-file';
import type { SessionInstance } from './session-instance';

type ReadFile = (path: string) => Promise<string>;

/** Of one file. Far more rows than anybody reads in a chat. */
const MAX_BYTES = 10 * 1024 * 1024;
const MAX_BYTES_OF_CHAT = 10 * MAX_BYTES;
/** The clocks of a server and of a USB stick. */
const CLOCK_TOLERANCE_MS = 2000;

/** Finds a file where the chat does: relative paths start where the agent works, and references in the session's folder. */
async function findShownFile({ id, workspace, workingDirectory }: SessionInstance, path: string) {
  const kept = expandPath(path, getSessionPath(workspace.rootPath, id));
  const isKept = !workingDirectory || (isSessionFileRef(path) && existsSync(kept));
  if (!isKept) await findFolder(workingDirectory);
  const place = isKept ? kept : expandPath(path, workingDirectory);
  if (isOutOfReach(place)) throw new Error('The folder does not answer');
  return findReadableFile(place);
}

const TABLE = /(?<=^```(datatable|spreadsheet)\n).*?(?=\n```$)/gms;

/** Also for a fork, whose answers keep their ids, but name its own folder in place of the original's. */
function placeOfCopy({ id, workspace }: SessionInstance, uuid: string, path: string): string {
  const folder = getSessionPath(workspace.rootPath, id);
  const file = relative(folder, expandPath(path, folder));
  const name = createHash('sha256').update(`${uuid} ${file}`).digest('hex').slice(0, 32);
  return join(getTableFilesPath(workspace.rootPath, id), name);
}

/** The file of a table as it was when the answer was given, where that was kept. */
export function findTableFile(session: SessionInstance, uuid: string, path: string): string | undefined {
  const copy = placeOfCopy(session, uuid, path);
  return existsSync(copy) ? copy : undefined;
}

/** Then it has other rows than the answer was given with. */
const isNewer = ({ mtimeMs }: Stats, { timestamp = 0 }: SessionEntry) =>
  mtimeMs > new Date(timestamp).getTime() + CLOCK_TOLERANCE_MS;

async function keepTableFile(session: SessionInstance, entry: SessionEntry, path: string): Promise<number> {
  const copy = placeOfCopy(session, entry.uuid, path);
  const kept = await stat(copy).catch(() => undefined);
  if (kept) return kept.size;
  const file = await findShownFile(session, path);
  const stats = await stat(file);
  const { size, atime, mtime } = stats;
  if (isNewer(stats, entry) || size > MAX_BYTES) return 0;
  await mkdir(dirname(copy), { recursive: true });
  await saveCopy(file, copy);
  await utimes(copy, atime, mtime);
  return size;
}

/**
 * Keeps the rows that the answers of a chat were given with, the latest first: the next run of an automation writes its own
 * over them.
 */
export async function keepTableFiles(session: SessionInstance): Promise<void> {
  let room = MAX_BYTES_OF_CHAT;
  for (const entry of session.entries.toReversed()) {
    if (entry.type !== 'assistant') continue;
    const texts = blocksOf(entry).flatMap((block) => (block.type === 'text' ? block.text : []));
    // A long chat has megabytes without a table.
    const bodies = texts.filter((text) => text.includes('"src"')).flatMap((text) => text.match(TABLE) ?? []);
    for (const body of bodies) {
      const path = parseDataTableSpec(body)?.src;
      if (!path) continue;
      if (room > 0) room -= await keepTableFile(session, entry, path).catch(() => 0);
      else await rm(placeOfCopy(session, entry.uuid, path), { force: true });
    }
  }
  // The copies of a chat that is deleted go after its folder, so these came too late for that.
  const { id, workspace } = session;
  if (!existsSync(getSessionPath(workspace.rootPath, id)))
    await rm(getTableFilesPath(workspace.rootPath, id), { recursive: true, force: true, maxRetries: 3 });
}

async function withOwnRows(body: string, kind: string | undefined, readFile: ReadFile): Promise<string> {
  const spec = parseDataTableSpec(body);
  if (!spec?.src) return body;
  const file = parseDataTableFile(
    await readFile(spec.src),
    kind === 'spreadsheet' ? 'spreadsheet' : 'datatable',
  );
  const table = { ...file, ...resolveDataTable(spec, file) };
  // The file can hold more than the chat shows.
  const rows = table.rows.map((row) =>
    Object.fromEntries(table.columns.map(({ key }) => [key, cellOf(row, key)])),
  );
  return formatExactJson({ ...table, rows });
}

async function fillTables(text: string, readFile: ReadFile): Promise<string> {
  const bodies = await Promise.all(
    [...text.matchAll(TABLE)].map(([body, kind]) => withOwnRows(body, kind, readFile).catch(() => body)),
  );
  return text.replace(TABLE, (body) => bodies.shift() ?? body);
}

/** Puts the rows that a table takes from a file into the answer itself, for whoever reads only that. */
export async function withTableRows(entry: SessionEntry, session: SessionInstance): Promise<SessionEntry> {
  if (entry.type !== 'assistant') return entry;
  async function read(path: string) {
    const kept = findTableFile(session, entry.uuid, path);
    if (kept) return textOf(await readFile(kept));
    const file = await findShownFile(session, path);
    // The chat says so above the table, which nobody else would read.
    if (entry.timestamp && isNewer(await stat(file), entry))
      throw new Error('The file has changed since the answer');
    return textOf(await readFile(file));
  }
  const content = await Promise.all(
    blocksOf(entry).map(async (block) =>
      block.type === 'text' ? { ...block, text: await fillTables(block.text, read) } : block,
    ),
  );
  return { ...entry, message: { ...entry.message, content } };
}
