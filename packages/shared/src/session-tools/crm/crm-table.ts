import { toCsvField, withoutFormula } from '@ostral/core/text/csv-field';
import { onOneLine } from '@ostral/core/text/quoted-text';
import type { CsvTable } from '../parse-csv';

type Row = CsvTable['rows'][number];

const IDENTIFIER_COLUMNS = ['linkedin_url', 'website', 'email', 'domain'];

/** What makes two rows the same company or person: the first identifier column that has a value, and that value. */
function findDedupKey(row: Row): string | undefined {
  for (const column of IDENTIFIER_COLUMNS) {
    const value = row[column]?.trim().toLowerCase();
    if (value) return `${column}:${value}`;
  }
  return undefined;
}

function wordsOfName(row: Row): string[] {
  const names = Object.entries(row).filter(([column]) => /^((full|first|last)_?)?name$/i.test(column));
  const text = names.map(([, name]) =>
    name
      .toLowerCase()
      .normalize('NFD')
      .replace(/\p{Diacritic}/gu, ''),
  );
  return text.join(' ').match(/[\p{L}\p{M}\d]+/gu) ?? [];
}

/**
 * People of one company often share its website, and even its address, in place of their own. One name is written in
 * many ways ("Acme Inc.", "Lovelace, Ada"), so it may lack words of the other, and with the same address differ more.
 */
function areColleagues(one: Row, other: Row): boolean {
  if (one.linkedin_url?.trim()) return false;
  const [address, otherAddress] = [one, other].map(({ email }) => email?.trim().toLowerCase());
  const [words = [], otherWords = []] = [one, other].map(wordsOfName);
  const fewest = Math.min(words.length, otherWords.length);
  if (fewest === 0) return Boolean(address && otherAddress) && address !== otherAddress;
  const common = words.filter((word) => otherWords.includes(word)).length;
  return common < (address && address === otherAddress ? 1 : fewest);
}

const asPlainData = (row: Row): Row =>
  Object.fromEntries(Object.entries(row).map((column) => column.map(withoutFormula)));

/**
 * A row that is already there is overlaid with the new values; any other is appended. Formulas that the user has put
 * into the table stay.
 */
export function mergeRows(table: CsvTable, incoming: Row[]): CsvTable & { added: number; updated: number } {
  const rows = [...table.rows];
  const keys = rows.map(findDedupKey);
  const plain = incoming.map(asPlainData);
  for (const row of plain) {
    const key = findDedupKey(row);
    const match = key
      ? rows.findLastIndex((other, at) => keys[at] === key && !areColleagues(other, row))
      : -1;
    const position = match < 0 ? rows.length : match;
    rows[position] = { ...rows[position], ...row };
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
