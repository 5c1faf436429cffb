/*
 * Replaces the body of each datatable or spreadsheet block in an assistant's text with one that
 * contains the rows of the file it names. Entries of other types and blocks other than text pass
 * through unchanged, and the entry given is not modified.
 */
import { formatExactJson } from '@ostral/core/json/exact-json';
import { cellOf } from '@ostral/core/tables/cell-value';
import {
  parseDataTableFile,
  parseDataTableSpec,
  resolveDataTable,
} from '@ostral/core/tables/data-table-spec';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';

type ReadFile = (path: string) => Promise<string>;

/**
 * The fences sit in lookarounds, so a match is the body alone, while the kind is still captured.
 * The s flag lets the body span lines, and the lazy quantifier ends it at the first closing fence.
 */
const TABLE = /(?<=^```(datatable|spreadsheet)\n).*?(?=\n```$)/gms;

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
  // A table whose file cannot be read or parsed keeps its body. Promise.all keeps the order of the
  // matches, which the shift below relies on.
  const bodies = await Promise.all(
    [...text.matchAll(TABLE)].map(([body, kind]) => withOwnRows(body, kind, readFile).catch(() => body)),
  );
  return text.replace(TABLE, (body) => bodies.shift() ?? body);
}

/** Puts the rows that a table takes from a file into the answer itself, for readers who do not have the file. */
export async function withTableRows(entry: SessionEntry, readFile: ReadFile): Promise<SessionEntry> {
  if (entry.type !== 'assistant') return entry;
  const content = await Promise.all(
    blocksOf(entry).map(async (block) =>
      block.type === 'text' ? { ...block, text: await fillTables(block.text, readFile) } : block,
    ),
  );
  return { ...entry, message: { ...entry.message, content } };
}
