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

function readRow(row: Row) {
  const cells = comparable(row);
  const spellings = new Map<string, string[]>();
  /** Of the cell: "Weiß" is also "weiss". Found once, since each new row is compared with all others of its address. */
  function spellingsIn(column: string): string[] {
    const found = spellings.get(column) ?? plainSpellings(cells.get(column) ?? '');
    spellings.set(column, found);
    return found;
  }
  // The same in any order of the columns.
  const content = JSON.stringify([...cells].sort());
  return { cells, content, spellingsIn };
}

type ReadRow = ReturnType<typeof readRow>;

/** Rows as an agent has seen them, by what they say. */
export type KnownRows = ReadonlyMap<string, ReadRow>;

export const knowRows = (rows: readonly Row[]): KnownRows =>
  new Map(rows.map(readRow).map((row) => [row.content, row]));

/**
 * Rows are one if they have the same names and the same identifier. Which columns name them, only the agent knows: headings are in
 * any language and order, and a site or a mailbox can be that of many.
 */
function areOne(saved: ReadRow, row: ReadRow, names: string[]): boolean {
  const identifier = IDENTIFIER_COLUMNS.find((column) => saved.cells.has(column) && row.cells.has(column));
  if (!identifier || saved.cells.get(identifier) !== row.cells.get(identifier)) return false;
  return names.every((column) => {
    const spellings = row.spellingsIn(column);
    return saved.spellingsIn(column).some((spelling) => spellings.includes(spelling));
  });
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
  findPlace(read: ReadRow, names: string[]): number {
    const matches = this.readRows.flatMap((other, place) => {
      if (!areOne(other, read, names)) return [];
      const common = [...read.cells].filter(([column]) => other.cells.has(column));
      const equal = common.filter(([column, cell]) => other.cells.get(column) === cell).length;
      // With such names, the next contact of a company would take the place of one that is saved.
      if (this.written.has(place) && equal < common.length)
        throw new Error(
          `${describe(this.rows[place] ?? {}, [...names, ...IDENTIFIER_COLUMNS], [])} two rows that differ have these "names" and this address. Add the column that tells them apart, or make them one row.`,
        );
      return { place, equal };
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

/** What the row says in these columns, after those by which it is known. */
function describe(row: Row, keys: string[], columns: string[]): string {
  const key = Object.keys(row).flatMap((column) => (keys.includes(columnId(column)) && row[column]) || []);
  const cells = columns.map((column) => `${column} "${cellOf(row, column)}"`);
  return onOneLine(`${key.join(', ')}: ${cells.join(', ')}`);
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
export function mergeRows(
  table: CsvTable,
  incoming: Row[],
  nameColumns: string[],
  knownRows: KnownRows,
): MergedTable {
  const headings = new Map(table.headers.map((heading) => [columnId(heading), heading]));
  const headingOf = (column: string) =>
    table.headers.includes(column) ? column : (headings.get(columnId(column)) ?? column);
  const plain = incoming.map((row) =>
    Object.fromEntries(
      Object.entries(row).map(([column, cell]) => [headingOf(withoutFormula(column)), withoutFormula(cell)]),
    ),
  );

  const columns = [...table.headers, ...plain.flatMap(Object.keys)].map(columnId);
  const names = nameColumns.map((column) => columnId(withoutFormula(column)));
  const missing = nameColumns.find((_, index) => !columns.includes(names[index] ?? ''));
  if (missing !== undefined) throw new Error(`There is no column "${missing}" to name the rows.`);

  const list = new RowList(table.rows);
  const known = new Map(knownRows);
  const standing = new Set(list.readRows.map(({ content }) => content));
  const former = [...knownRows.values()].filter(({ content }) => !standing.has(content));
  const headers = new Set(table.headers);
  const keys = [...names, ...IDENTIFIER_COLUMNS];
  const others = table.headers.filter((heading) => !keys.includes(columnId(heading)));
  const [replaced, unseen]: [string[], string[]] = [[], []];
  // The agent knows these once it has read the answer, and those no more.
  const [told, outdated]: [ReadRow[], ReadRow[]] = [[], []];
  for (const row of plain) {
    const read = readRow(row);
    const place = list.findPlace(read, names);
    const saved = list.rows[place];
    const content = list.readRows[place]?.content ?? '';
    const own = (column: string) => (saved ? cellOf(saved, column) : '');
    const isNews = ([column, cell]: [string, string]) =>
      plainText(cell) !== plainText(own(column)) && !(own(column) && isPlaceholder(column, cell));
    const news = Object.fromEntries(Object.entries(row).filter(isNews));
    const lost = Object.keys(news).filter((column) => own(column) && !isPlaceholder(column, own(column)));

    const changed = former.filter((each) => areOne(each, read, names));
    const isAtStake = lost.length > 0 || (changed.length > 0 && Object.keys(news).length > 0);
    if (isAtStake && !known.has(content)) {
      unseen.push(saved ? describe(saved, keys, others) : `${describe(row, keys, [])} no longer there`);
      outdated.push(...changed);
      if (saved) told.push(list.write(place, saved));
      continue;
    }
    if (saved && lost.length > 0) replaced.push(describe(saved, keys, lost));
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
