import { existsSync, type Stats } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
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
import { findFolder, isOutOfReach } from '@ostral/shared/files/folder-reach';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { findReadableFile } from '../attachments/shown-file';
import type { SessionInstance } from './session-instance';

type ReadFile = (path: string) => Promise<string>;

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

/** Then it has other rows than the answer was given with. */
const isNewer = ({ mtimeMs }: Stats, { timestamp = 0 }: SessionEntry) =>
  mtimeMs > new Date(timestamp).getTime() + CLOCK_TOLERANCE_MS;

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
