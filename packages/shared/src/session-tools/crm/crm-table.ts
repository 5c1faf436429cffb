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

function readRow(row: Row) {
  const cells = comparable(row);
  const words = new Map<string, string[][]>();
  /** Each as it may be spelt. Split once: of one company's people, each new one is compared with all others. */
  function wordsIn(column: string): string[][] {
    const found =
      words.get(column) ?? (cells.get(column)?.match(/[\p{L}\p{M}\d]+/gu) ?? []).map(plainSpellings);
    words.set(column, found);
    return found;
  }
  const wordsUnder = (columns: RegExp) =>
    [...cells.keys()].filter((column) => columns.test(column)).flatMap(wordsIn);
  // The same in any order of the columns.
  const content = JSON.stringify([...cells].sort());
  return { cells, content, wordsIn, name: wordsUnder(NAME), jobTitle: wordsUnder(JOB_TITLE) };
}

type ReadRow = ReturnType<typeof readRow>;

/** Rows as an agent has seen them, by what they say. */
export type KnownRows = ReadonlyMap<string, ReadRow>;

export const knowRows = (rows: readonly Row[]): KnownRows =>
  new Map(rows.map(readRow).map((row) => [row.content, row]));

/** A name is written in many ways ("Acme Inc.", "Lovelace, Ada", "Mueller"), so either may lack words of the other. */
function areAlike(words: string[][], others: string[][]): boolean {
  const isAmong = (list: string[][]) => (word: string[]) =>
    list.some((each) => each.some((spelling) => word.includes(spelling)));
  return words.every(isAmong(others)) || others.every(isAmong(words));
}

/**
 * Whatever the heading, a row begins with what it is about. Those who share a mailbox, such as children or tenants, or have one
 * each at a site, such as a company's people, are named by all that stands before it: a parent's name can be there before the
 * child's, or behind it.
 */
function areNamedAlike(saved: ReadRow, row: ReadRow, identifier: string): boolean {
  const isOwn = (column: string) => !IDENTIFIER_COLUMNS.includes(column);
  // The user may have moved the saved columns, but an update may begin with the address.
  const [begin = ''] = row.cells.keys();
  const { cells } = isOwn(begin) ? row : saved;
  const columns = [...cells.keys()].filter((column) => !JOB_TITLE.test(column));
  // A rank or a date is no name, while a room that has a mailbox can be a number.
  const isName = (column: string) =>
    isOwn(column) && (identifier === 'email' || /\p{L}/u.test(cells.get(column) ?? ''));
  const first = columns.find((column) => NAME.test(column)) ?? columns.find(isName) ?? '';
  const [email, otherEmail] = [saved, row].map((each) => each.cells.get('email'));
  const haveOwn = identifier !== 'linkedinurl' && email && otherEmail && email !== otherEmail;
  const others =
    identifier === 'email' || haveOwn ? columns.slice(0, columns.indexOf('email')).filter(isOwn) : [];
  const namesIn = ({ wordsIn }: ReadRow) => [
    ...wordsIn(first),
    // A child's class and room change.
    ...others.flatMap(wordsIn).filter(([word = '']) => !/\d/.test(word)),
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

/** The rows of a list, each read once. */
class RowList {
  readonly rows: Row[];
  readonly readRows: ReadRow[];
  private readonly written = new Set<number>();

  constructor(rows: readonly Row[]) {
    this.rows = [...rows];
    this.readRows = rows.map(readRow);
  }

  /** Where the row is that the new one updates: of several, the one that is most like it. Or else the end. */
  findPlace(read: ReadRow): number {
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

  write(place: number, row: Row): ReadRow {
    const read = readRow(row);
    this.rows[place] = row;
    this.readRows[place] = read;
    this.written.add(place);
    return read;
  }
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
  known: KnownRows;
}

/**
 * A row that is already there is overlaid with the new values; any other is appended. Formulas that the user has put
 * into the table stay. Where something would be lost or come back, a row changes only as the agent has last seen it: it is
 * first told what the user has made of that.
 */
export function mergeRows(table: CsvTable, incoming: Row[], knownRows: KnownRows): MergedTable {
  const headings = new Map(table.headers.map((heading) => [columnId(heading), heading]));
  const headingOf = (column: string) =>
    table.headers.includes(column) ? column : (headings.get(columnId(column)) ?? column);
  const plain = incoming.map((row) =>
    Object.fromEntries(
      Object.entries(row).map(([column, cell]) => [headingOf(withoutFormula(column)), withoutFormula(cell)]),
    ),
  );

  const list = new RowList(table.rows);
  const known = new Map(knownRows);
  const standing = new Set(list.readRows.map(({ content }) => content));
  const former = [...knownRows.values()].filter(({ content }) => !standing.has(content));
  const headers = new Set(table.headers);
  const [replaced, unseen]: [string[], string[]] = [[], []];
  // The agent knows these once it has read the answer, and those no more.
  const [told, outdated]: [ReadRow[], ReadRow[]] = [[], []];
  for (const row of plain) {
    const read = readRow(row);
    const place = list.findPlace(read);
    const saved = list.rows[place];
    const content = list.readRows[place]?.content ?? '';
    const own = (column: string) => (saved ? cellOf(saved, column) : '');
    const isNews = ([column, cell]: [string, string]) =>
      plainText(cell) !== plainText(own(column)) && !(own(column) && isPlaceholder(column, cell));
    const news = Object.fromEntries(Object.entries(row).filter(isNews));
    const lost = Object.keys(news).filter((column) => own(column) && !isPlaceholder(column, own(column)));

    const changed = former.filter((each) => areOne(each, read));
    const isAtStake = lost.length > 0 || (changed.length > 0 && Object.keys(news).length > 0);
    if (isAtStake && !known.has(content)) {
      unseen.push(saved ? describe(saved, table.headers.slice(1)) : describe(row, []));
      outdated.push(...changed);
      if (saved) told.push(list.write(place, saved));
      continue;
    }
    if (saved && lost.length > 0) replaced.push(describe(saved, lost));
    for (const column of Object.keys(row)) headers.add(column);
    const merged = list.write(place, { ...saved, ...news });
    // What else a row says that it has not seen, the agent does not know.
    if (!saved || known.delete(content)) known.set(merged.content, merged);
  }
  for (const row of outdated) known.delete(row.content);
  for (const row of told) known.set(row.content, row);
  const added = list.rows.length - table.rows.length;
  return {
    headers: [...headers],
    rows: list.rows,
    added,
    updated: incoming.length - unseen.length - added,
    replaced,
    unseen,
    known,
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
