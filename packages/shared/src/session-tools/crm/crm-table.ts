import { toCsvField, withoutFormula } from '@ostral/core/text/csv-field';
import { onOneLine } from '@ostral/core/text/quoted-text';
import { plainSpellings } from '@ostral/core/text/typed-pattern';
import type { CsvTable } from '../parse-csv';

type Row = CsvTable['rows'][number];

const IDENTIFIER_COLUMNS = ['linkedinurl', 'website', 'email', 'domain'];
const IDENTIFIER = /[./-][^\s./-]{2}/;

/** The user may have written a heading anew: "LinkedIn URL" is still the column "linkedin_url", and "E-mail" is "email". */
const columnId = (heading: string) => heading.toLowerCase().replace(/[\s_-]+/g, '');

/** Agents write "N/A" or "not found" where they have no identifier, which many rows then have in common. */
const isPlaceholder = (column: string, cell: string) =>
  Boolean(cell) && IDENTIFIER_COLUMNS.includes(columnId(column)) && !IDENTIFIER.test(cell);

/** The filled cells in the form in which rows are compared: "https://www.Acme.example/" is "acme.example". */
function comparable(row: Row): Map<string, string> {
  const cells = Object.entries(row).flatMap(([column, cell]) => {
    const text = cell.trim().toLowerCase();
    const plain = text.replace(/^(?:https?:\/\/)?(?:www\.)?|\/$/g, '');
    return plain && !isPlaceholder(column, cell) ? [[columnId(column), plain] as const] : [];
  });
  return new Map(cells);
}

const NAME = /^(?!company).*name$/;
const JOB_TITLE = /^(?:job)?title$|^(?:position|role)$/;

/** Each word as it may be spelt. */
function wordsIn(cells: ReadonlyMap<string, string>, isMeant: (column: string) => boolean): string[][] {
  const text = [...cells].map(([column, cell]) => (isMeant(column) ? cell : '')).join(' ');
  return (text.match(/[\p{L}\p{M}\d]+/gu) ?? []).map(plainSpellings);
}

/** Read once: of a list of one company's people, each row is compared with all others. */
function readRow(row: Row) {
  const cells = comparable(row);
  const wordsUnder = (columns: RegExp) => wordsIn(cells, (column) => columns.test(column));
  return { cells, name: wordsUnder(NAME), jobTitle: wordsUnder(JOB_TITLE) };
}

type ReadRow = ReturnType<typeof readRow>;

/** A name is written in many ways ("Acme Inc.", "Lovelace, Ada", "Mueller"), so either may lack words of the other. */
function areAlike(words: string[][], others: string[][]): boolean {
  const isAmong = (list: string[][]) => (word: string[]) =>
    list.some((each) => each.some((spelling) => word.includes(spelling)));
  return words.every(isAmong(others)) || others.every(isAmong(words));
}

/** By all that stands before the address: a parent's name can be there before the child's, or behind it. */
function areNamedAlike(saved: ReadRow, row: ReadRow): boolean {
  const columns = [...saved.cells.keys()].filter((column) => !JOB_TITLE.test(column));
  const isOwn = (column: string) => !IDENTIFIER_COLUMNS.includes(column);
  const first = columns.find((column) => NAME.test(column)) ?? columns.find(isOwn) ?? '';
  const others = columns.slice(0, columns.indexOf('email')).filter(isOwn);
  const namesIn = ({ cells }: ReadRow) => [
    ...wordsIn(cells, (column) => column === first),
    // A child's class and room change.
    ...wordsIn(cells, (column) => others.includes(column)).filter(([word = '']) => !/\d/.test(word)),
  ];
  return areAlike(namesIn(saved), namesIn(row));
}

/**
 * Rows are one if they have the same identifier and no other name. A job's name is its title, and those who share a mailbox,
 * such as children or tenants, are named by all that stands before its address.
 */
function areOne(saved: ReadRow, row: ReadRow): boolean {
  const identifier = IDENTIFIER_COLUMNS.find((column) => saved.cells.has(column) && row.cells.has(column));
  if (!identifier || saved.cells.get(identifier) !== row.cells.get(identifier)) return false;
  const field = saved.name.length + row.name.length > 0 ? 'name' : 'jobTitle';
  return areAlike(saved[field], row[field]) && (identifier !== 'email' || areNamedAlike(saved, row));
}

/** Which of the saved rows the new one updates: of several, the one that is most like it. */
function findRow(saved: ReadRow[], row: ReadRow, written: Set<number>): number | undefined {
  const matches = saved.flatMap((other, position) => {
    if (!areOne(other, row)) return [];
    const common = [...row.cells].filter(([column]) => other.cells.has(column));
    const equal = common.filter(([column, cell]) => other.cells.get(column) === cell).length;
    // Rows that are listed at once and differ are never one.
    const isAnother = written.has(position) && equal < common.length;
    return isAnother ? [] : { position, equal };
  });
  return matches.sort((one, other) => other.equal - one.equal || other.position - one.position)[0]?.position;
}

function listReplaced(saved: Row, merged: Row): string[] {
  const [before, after] = [comparable(saved), comparable(merged)];
  const isKept = (column: string) => before.get(columnId(column)) === after.get(columnId(column));
  const lost = Object.keys(saved).filter((column) => before.has(columnId(column)) && !isKept(column));
  const subject = Object.keys(saved).find((column) => saved[column] && isKept(column)) ?? '';
  const values = lost.map((column) => `${column} was "${saved[column]}"`).join(', ');
  return values ? [onOneLine(`${saved[subject]}: ${values}`)] : [];
}

interface MergedTable extends CsvTable {
  added: number;
  updated: number;
  /** What each changed row said before, for whoever sees that it still holds, or that two rows were taken for one. */
  replaced: string[];
}

/**
 * A row that is already there is overlaid with the new values; any other is appended. Formulas that the user has put
 * into the table stay.
 */
export function mergeRows(table: CsvTable, incoming: Row[]): MergedTable {
  const headings = new Map(table.headers.map((heading) => [columnId(heading), heading]));
  const headingOf = (column: string) =>
    table.headers.includes(column) ? column : (headings.get(columnId(column)) ?? column);
  const plain = incoming.map((row) =>
    Object.fromEntries(
      Object.entries(row).map(([column, cell]) => [headingOf(withoutFormula(column)), withoutFormula(cell)]),
    ),
  );

  const rows = [...table.rows];
  const known = rows.map(readRow);
  const written = new Set<number>();
  const replaced: string[] = [];
  for (const row of plain) {
    const position = findRow(known, readRow(row), written) ?? rows.length;
    const saved = rows[position] ?? {};
    const news = Object.entries(row).filter(
      ([column, cell]) => !saved[column] || !isPlaceholder(column, cell),
    );
    const merged = { ...saved, ...Object.fromEntries(news) };
    replaced.push(...listReplaced(saved, merged));
    rows[position] = merged;
    known[position] = readRow(merged);
    written.add(position);
  }
  const added = rows.length - table.rows.length;
  const headers = [...new Set([...table.headers, ...plain.flatMap(Object.keys)])];
  return { headers, rows, added, updated: incoming.length - added, replaced };
}

function cellsOf(row: Row, headers: string[]): string[] {
  // A column may be called "constructor", which every row inherits.
  return headers.map((header) => (Object.hasOwn(row, header) && row[header]) || '');
}

export function serializeRowsToCsv({ headers, rows }: CsvTable, separator = ','): string {
  return [headers, ...rows.map((row) => cellsOf(row, headers))]
    .map((cells) => cells.map(toCsvField).join(separator))
    .join('\n');
}

export function toMarkdownTable({ headers, rows }: CsvTable): string {
  return [headers, headers.map(() => '---'), ...rows.map((row) => cellsOf(row, headers))]
    .map((cells) => `| ${cells.map((cell) => onOneLine(cell).replaceAll('|', '\\|')).join(' | ')} |`)
    .join('\n');
}
