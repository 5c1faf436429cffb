import { pick } from '@ostral/core/records/pick';
import { toCsvField, withoutFormula } from '@ostral/core/text/csv-field';
import { onOneLine } from '@ostral/core/text/quoted-text';
import { plainSpellings } from '@ostral/core/text/typed-pattern';
import { findUnseen } from '../known-records';
import type { CsvTable } from '../parse-csv';

type Row = CsvTable['rows'][number];

const IDENTIFIER_COLUMNS = ['linkedinurl', 'website', 'email', 'domain'];
const IDENTIFIER = /[./-][^\s./-]{2}/;

/** The user may have written a heading anew: "LinkedIn URL" is still the column "linkedin_url", and "E-mail" is "email". */
const columnId = (heading: string) => heading.toLowerCase().replace(/[\s_-]+/g, '');

/** Agents write "N/A" or "not found" where they have no identifier, which many rows then have in common. */
const isPlaceholder = (column: string, cell: string) =>
  Boolean(cell) && IDENTIFIER_COLUMNS.includes(columnId(column)) && !IDENTIFIER.test(cell);

/** In the form in which cells are compared: "https://www.Acme.example/" is "acme.example". */
const plainText = (cell: string) =>
  cell
    .trim()
    .toLowerCase()
    .replace(/^(?:https?:\/\/)?(?:www\.)?|\/$/g, '');

/** The filled cells. */
function comparable(row: Row): Map<string, string> {
  const cells = Object.entries(row).flatMap(([column, cell]) => {
    const plain = plainText(cell);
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

/**
 * Whatever the heading, a row begins with what it is about. Those who share a mailbox, such as children or tenants, are named by
 * all that stands before it: a parent's name can be there before the child's, or behind it.
 */
function areNamedAlike(saved: ReadRow, row: ReadRow, identifier: string): boolean {
  const isOwn = (column: string) => !IDENTIFIER_COLUMNS.includes(column);
  // The user may have moved the saved columns, but an update may begin with the address.
  const [begin = ''] = row.cells.keys();
  const columns = [...(isOwn(begin) ? row : saved).cells.keys()].filter((column) => !JOB_TITLE.test(column));
  const first = columns.find((column) => NAME.test(column)) ?? columns.find(isOwn) ?? '';
  const others = identifier === 'email' ? columns.slice(0, columns.indexOf('email')).filter(isOwn) : [];
  const namesIn = ({ cells }: ReadRow) => [
    ...wordsIn(cells, (column) => column === first),
    // A child's class and room change.
    ...wordsIn(cells, (column) => others.includes(column)).filter(([word = '']) => !/\d/.test(word)),
  ];
  return areAlike(namesIn(saved), namesIn(row));
}

/**
 * Rows are one if they have the same identifier and no other name. A job's name is its title. When in doubt they are two: a row
 * too many can still be deleted.
 */
function areOne(saved: ReadRow, row: ReadRow): boolean {
  const identifier = IDENTIFIER_COLUMNS.find((column) => saved.cells.has(column) && row.cells.has(column));
  if (!identifier || saved.cells.get(identifier) !== row.cells.get(identifier)) return false;
  const field = saved.name.length + row.name.length > 0 ? 'name' : 'jobTitle';
  return areAlike(saved[field], row[field]) && areNamedAlike(saved, row, identifier);
}

/** A column may be called "constructor", which every row inherits. */
const cellOf = (row: Row, column: string) => (Object.hasOwn(row, column) && row[column]) || '';

/** The rows of a list, each read once: of one company's people, each new one is compared with all others. */
class RowList {
  readonly rows: Row[];
  private readonly readRows: ReadRow[];
  private readonly written = new Set<number>();

  constructor(rows: readonly Row[]) {
    this.rows = [...rows];
    this.readRows = rows.map(readRow);
  }

  /** Where the row is that the new one updates: of several, the one that is most like it. Or else the end. */
  findPlace(row: Row): number {
    const read = readRow(row);
    const matches = this.readRows.flatMap((other, place) => {
      if (!areOne(other, read)) return [];
      const common = [...read.cells].filter(([column]) => other.cells.has(column));
      const equal = common.filter(([column, cell]) => other.cells.get(column) === cell).length;
      // Rows that are listed at once and differ are never one.
      const isAnother = this.written.has(place) && equal < common.length;
      return isAnother ? [] : { place, equal };
    });
    const [found] = matches.sort((one, other) => other.equal - one.equal || other.place - one.place);
    return found?.place ?? this.rows.length;
  }

  write(place: number, row: Row): void {
    this.rows[place] = row;
    this.readRows[place] = readRow(row);
    this.written.add(place);
  }
}

/** In the form in which they are compared. */
function cellsUnder(columns: string[], row: Row): Row {
  const cells = comparable(row);
  return Object.fromEntries(columns.map((column) => [column, cells.get(columnId(column)) ?? '']));
}

/** What the row says in these columns, after the first of the others, by which it is known. */
function describe(row: Row, columns: string[]): string {
  const subject = Object.keys(row).find((column) => row[column] && !columns.includes(column)) ?? '';
  const cells = columns.map((column) => `${column} "${cellOf(row, column)}"`).join(', ');
  return onOneLine(`${cellOf(row, subject)}: ${cells || 'no longer there under this name and address'}`);
}

interface MergedTable extends CsvTable {
  added: number;
  updated: number;
  /** What each changed row said before, for whoever sees that it still holds, or that two rows were taken for one. */
  replaced: string[];
  /** What those rows say that were left as they are. */
  unseen: string[];
  /** The rows as the agent knows them from now on. */
  known: Row[];
}

/**
 * A row that is already there is overlaid with the new values; any other is appended. Formulas that the user has put
 * into the table stay, and so does what they have written, corrected or deleted since the agent saw the row.
 */
export function mergeRows(table: CsvTable, incoming: Row[], knownRows: readonly Row[]): MergedTable {
  const headings = new Map(table.headers.map((heading) => [columnId(heading), heading]));
  const headingOf = (column: string) =>
    table.headers.includes(column) ? column : (headings.get(columnId(column)) ?? column);
  const plain = incoming.map((row) =>
    Object.fromEntries(
      Object.entries(row).map(([column, cell]) => [headingOf(withoutFormula(column)), withoutFormula(cell)]),
    ),
  );

  const [list, known] = [new RowList(table.rows), new RowList(knownRows)];
  const headers = new Set(table.headers);
  const [replaced, unseen]: [string[], string[]] = [[], []];
  for (const row of plain) {
    const [place, knownPlace] = [list.findPlace(row), known.findPlace(row)];
    const [saved = {}, seen = {}] = [list.rows[place], known.rows[knownPlace]];
    const news = Object.fromEntries(
      Object.entries(row).filter(([column, cell]) => {
        const own = cellOf(saved, column);
        return !own || (!isPlaceholder(column, cell) && plainText(cell) !== plainText(own));
      }),
    );
    const merged = { ...saved, ...news };
    const cells = (of: Row) => cellsUnder(Object.keys(merged), of);
    const corrected = findUnseen(cells(seen), cells(saved), cells(merged));
    if (Object.keys(corrected).length > 0) {
      unseen.push(list.rows[place] ? describe(saved, Object.keys(corrected)) : describe(row, []));
      if (list.rows[place]) list.write(place, saved);
      // With the name and address that both have, by which it is found again.
      known.write(knownPlace, { ...seen, ...pick(cells(saved), Object.keys(row)) });
      continue;
    }
    const lost = Object.keys(findUnseen({}, cells(saved), cells(merged)));
    if (lost.length > 0) replaced.push(describe(saved, lost));
    list.write(place, merged);
    known.write(knownPlace, { ...seen, ...news });
    for (const column of Object.keys(row)) headers.add(column);
  }
  const added = list.rows.length - table.rows.length;
  return {
    headers: [...headers],
    rows: list.rows,
    added,
    updated: incoming.length - unseen.length - added,
    replaced,
    unseen,
    known: known.rows,
  };
}

const cellsOf = (row: Row, headers: string[]) => headers.map((header) => cellOf(row, header));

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
