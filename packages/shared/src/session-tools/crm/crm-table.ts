import { toCsvField, withoutFormula } from '@ostral/core/text/csv-field';
import { onOneLine } from '@ostral/core/text/quoted-text';
import type { CsvTable } from '../parse-csv';

type Row = CsvTable['rows'][number];

const IDENTIFIER_COLUMNS = ['linkedinurl', 'website', 'email', 'domain'];
/** Agents write "N/A", "not found" or "-" where they have none, which many rows then have in common. */
const IDENTIFIER = /[./-][^\s./-]{2}/;

/** The user may have written a heading anew: "LinkedIn URL" is still the column "linkedin_url", and "E-mail" is "email". */
const columnId = (heading: string) => heading.toLowerCase().replace(/[\s_-]+/g, '');

/** One address is written in several ways: "https://www.acme.example/" is "acme.example". */
const withoutFrame = (address: string) => address.replace(/^(?:https?:\/\/)?(?:www\.)?|\/$/g, '');

/** The filled cells in the form in which rows are compared. */
function comparable(row: Row): Row {
  const cells = Object.entries(row).map(
    ([column, cell]) => [columnId(column), withoutFrame(cell.trim().toLowerCase())] as const,
  );
  return Object.fromEntries(
    cells.filter(([column, cell]) => (IDENTIFIER_COLUMNS.includes(column) ? IDENTIFIER.test(cell) : cell)),
  );
}

/** What makes two rows the same company or person: the first identifier column that has a value, and that value. */
function findDedupKey(row: Row): string | undefined {
  const column = IDENTIFIER_COLUMNS.find((name) => row[name]);
  return column && `${column}:${row[column]}`;
}

const NAME = /^(?!company).*name$|^contact(?:person)?$/;
const COMPANY = /^company(?:name)?$/;

function wordsIn(row: Row, columns: RegExp): string[] {
  const text = Object.entries(row)
    .flatMap(([column, cell]) => (columns.test(column) ? cell : []))
    .join(' ')
    .normalize('NFD')
    .replace(/\p{Diacritic}/gu, '');
  return [...new Set(text.match(/[\p{L}\p{M}\d]+/gu))];
}

function compareNames(one: Row, other: Row, columns: RegExp): { fewest: number; common: number } {
  const [words, otherWords] = [wordsIn(one, columns), wordsIn(other, columns)];
  return {
    fewest: Math.min(words.length, otherWords.length),
    common: words.filter((word) => otherWords.includes(word)).length,
  };
}

/** Several people get its mail, who may be of one family. */
const SHARED_MAILBOX =
  /^(?:info|office|contact|kontakt|contacto|hello|mail|post|sales|service|support|team|admin)@/;

/**
 * People, branches and jobs of one company often share its website, and even its address, in place of their own. One
 * name is written in many ways ("Acme Inc.", "Lovelace, Ada"), so it may lack words of the other, and with the same
 * address of their own differ more.
 */
function areColleagues(one: Row, other: Row): boolean {
  if (one.linkedinurl) return false;
  const { fewest, common } = compareNames(one, other, NAME);
  if (fewest === 0) {
    const company = compareNames(one, other, COMPANY);
    const differIn = (column: string) =>
      Boolean(one[column] && other[column]) && one[column] !== other[column];
    return company.common < company.fewest || ['email', 'title', 'jobtitle'].some(differIn);
  }
  const haveOneMailbox = one.email && one.email === other.email && !SHARED_MAILBOX.test(one.email);
  return common < (haveOneMailbox ? 1 : fewest);
}

/**
 * A row that is already there is overlaid with the new values; any other is appended. Formulas that the user has put
 * into the table stay.
 */
export function mergeRows(table: CsvTable, incoming: Row[]): CsvTable & { added: number; updated: number } {
  const headings = new Map(table.headers.map((heading) => [columnId(heading), heading]));
  const headingOf = (column: string) =>
    table.headers.includes(column) ? column : (headings.get(columnId(column)) ?? column);
  const plain = incoming.map((row) =>
    Object.fromEntries(
      Object.entries(row).map(([column, cell]) => [headingOf(withoutFormula(column)), withoutFormula(cell)]),
    ),
  );

  const rows = [...table.rows];
  const known = rows.map(comparable);
  const keys = known.map(findDedupKey);
  for (const row of plain) {
    const person = comparable(row);
    const key = findDedupKey(person);
    const match = key
      ? known.findLastIndex((other, at) => keys[at] === key && !areColleagues(other, person))
      : -1;
    const position = match < 0 ? rows.length : match;
    const merged = { ...rows[position], ...row };
    rows[position] = merged;
    known[position] = comparable(merged);
    keys[position] = key;
  }
  const added = rows.length - table.rows.length;
  const headers = [...new Set([...table.headers, ...plain.flatMap(Object.keys)])];
  return { headers, rows, added, updated: incoming.length - added };
}

function cellsOf(row: Row, headers: string[]): string[] {
  // A column may be called "constructor", which every row inherits.
  return headers.map((header) => (Object.hasOwn(row, header) && row[header]) || '');
}

export function serializeRowsToCsv({ headers, rows }: CsvTable): string {
  return [headers, ...rows.map((row) => cellsOf(row, headers))]
    .map((cells) => cells.map(toCsvField).join(','))
    .join('\n');
}

export function toMarkdownTable({ headers, rows }: CsvTable): string {
  return [headers, headers.map(() => '---'), ...rows.map((row) => cellsOf(row, headers))]
    .map((cells) => `| ${cells.map((cell) => onOneLine(cell).replaceAll('|', '\\|')).join(' | ')} |`)
    .join('\n');
}
