import { toCsvField, withoutFormula } from '@ostral/core/text/csv-field';
import { onOneLine } from '@ostral/core/text/quoted-text';
import type { CsvTable } from '../parse-csv';

type Row = CsvTable['rows'][number];

const IDENTIFIER_COLUMNS = ['linkedinurl', 'website', 'email', 'domain'];
/** Agents write "N/A", "not found" or "-" where they have none, which many rows then have in common. */
const IDENTIFIER = /[./-][^\s./-]{2}/;
const NOT_FOUND = /^(?:n\/?a|null|unknown|not (?:available|found|listed)|[-–—?]+)$/i;

/** The user may have written a heading anew: "LinkedIn URL" is still the column "linkedin_url", and "E-mail" is "email". */
const columnId = (heading: string) => heading.toLowerCase().replace(/[\s_-]+/g, '');

/** One address is written in several ways: "https://www.acme.example/" is "acme.example". */
const withoutFrame = (address: string) =>
  address
    .replace(/^(?:https?:\/\/)?(?:www\.)?|\/$/g, '')
    .replace(/^(?:[a-z]{2}\.)?(linkedin\.com\/in\/[^/?#]+).*/s, '$1');

/** The filled cells in the form in which rows are compared. */
function comparable(row: Row): Row {
  const cells = Object.entries(row).map(
    ([column, cell]) => [columnId(column), withoutFrame(cell.trim().toLowerCase())] as const,
  );
  return Object.fromEntries(
    cells.filter(([column, cell]) =>
      IDENTIFIER_COLUMNS.includes(column) ? IDENTIFIER.test(cell) : cell && !NOT_FOUND.test(cell),
    ),
  );
}

/** The first identifier column in which each of the rows has a value. */
function identifierOf(...rows: Row[]): string | undefined {
  return IDENTIFIER_COLUMNS.find((column) => rows.every((row) => row[column]));
}

interface Columns {
  test(column: string): boolean;
}

const NAME = /^(?!company).*name$|^(?:candidate|contact|contactperson|investor|partner|person)$/;
const COMPANY = /^company(?:name)?$/;
const JOB = ['title', 'jobtitle', 'job', 'role', 'position', 'opening'];
const PLACE = /^(?:street)?address$|^(?:street|city|location)$/;

function wordsIn(row: Row, columns: Columns): string[] {
  const text = Object.entries(row)
    .filter(([column]) => columns.test(column))
    // "London, UK" is "London, England".
    .map(([column, cell]) => (column === 'location' ? cell.replace(/,.*/s, '') : cell))
    .join(' ')
    .normalize('NFD')
    .replace(/\p{Diacritic}/gu, '');
  return [...new Set(text.match(/[\p{L}\p{M}\d]+/gu))];
}

/** One name is written in many ways ("Acme Inc.", "Lovelace, Ada"), so either may lack words of the other. */
function areAlike(one: Row, other: Row, columns: Columns): boolean {
  const [fewer = [], more = []] = [wordsIn(one, columns), wordsIn(other, columns)].sort(
    (some, others) => some.length - others.length,
  );
  return fewer.every((word) => more.includes(word));
}

/** A row begins with what it is about, whatever its heading: "startup", "property", "event". */
function firstColumn(row: Row): string | undefined {
  return Object.keys(row).find(
    (column) => !IDENTIFIER_COLUMNS.includes(column) && /\p{L}/u.test(row[column] ?? ''),
  );
}

function differ(one: Row, other: Row, columns: string[]): boolean {
  return columns.some((column) => one[column] && other[column] && one[column] !== other[column]);
}

/**
 * An address or number of its own tells a post, a job or an invoice from the next one of the same person or company. A
 * mere "link" may lead to where something was read.
 */
const ITEM =
  /^(?:(?:article|event|job|listing|post|review|video)(?:link|url)|url|(?:invoice|order)(?:id|no|number)|invoice)$/;

/** Rows that begin with a date are a log. Elsewhere a date may only say when the row was last looked at. */
function areTwoItems(saved: Row, row: Row): boolean {
  const isLog = [saved, row].some((each) => Object.keys(each)[0] === 'date');
  return differ(saved, row, [
    ...Object.keys(saved).filter((column) => ITEM.test(column)),
    ...(isLog ? ['date'] : []),
  ]);
}

const hasItemPage = ({ linkedinurl = '' }: Row) => /\/(?:events|feed|jobs|posts|pulse)\//.test(linkedinurl);

/** Nobody else has it, unlike the page of a company. */
const hasPersonalProfile = ({ linkedinurl = '' }: Row) => /^(?:.*\/)?in\/./.test(linkedinurl);

/**
 * People, branches and jobs of one company often share its website, and even its address, in place of their own. A row
 * too many is better than one that is lost.
 */
function mayBeOne(saved: Row, row: Row): boolean {
  const identifier = identifierOf(saved, row);
  if (!identifier || saved[identifier] !== row[identifier] || areTwoItems(saved, row)) return false;
  const named = [saved, row].filter((each) => wordsIn(each, NAME).length > 0).length;
  // An update may bring no more than the address and a new status.
  const isWhole = named === 2 || row[firstColumn(saved) ?? ''];
  // An address beside the one that a row goes by may be the company's, which others have as well.
  const isSecondary = [saved, row].some((each) => identifierOf(each) !== identifier);
  if (isSecondary && (!isWhole || hasItemPage(saved) || hasItemPage(row))) return false;
  if (named > 0 && identifier === 'linkedinurl' && hasPersonalProfile(row)) return true;
  if (!areAlike(saved, row, NAME)) return false;
  if (named > 0 && identifier === 'email') return true;
  if (!areAlike(saved, row, PLACE)) return false;
  if (named === 2) return true;
  const first = firstColumn(row);
  if (isWhole && !areAlike(saved, row, { test: (column) => column === first })) return false;
  return areAlike(saved, row, COMPANY) && !differ(saved, row, ['email', ...JOB]);
}

/** A row that was appended although it begins like a saved one: another, or the same with a correction. */
function isNamesake(saved: Row, row: Row): boolean {
  const identifier = identifierOf(saved, row);
  if (identifier && saved[identifier] !== row[identifier]) return false;
  const first = firstColumn(saved);
  const begins = (first && row[first]) || undefined;
  if (begins ? begins !== saved[first ?? ''] : !identifier) return false;
  const names = Object.keys(saved).filter((column) => /^(?!company).*name$/.test(column));
  return !areTwoItems(saved, row) && !differ(saved, row, names) && areAlike(saved, row, COMPANY);
}

interface MergedTable extends CsvTable {
  added: number;
  updated: number;
  /** What each changed row said before, for whoever sees that it still holds, or that two rows were taken for one. */
  replaced: string[];
  /** The added rows that may only correct a saved one. */
  namesakes: string[];
}

/**
 * A row that is already there is overlaid with the new values, but keeps what was not found again; any other is
 * appended. Formulas that the user has put into the table stay.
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
  const known = rows.map(comparable);
  const written = new Set<number>();
  const replaced: string[] = [];
  const namesakes: string[] = [];
  for (const row of plain) {
    const subject = comparable(row);
    const isPerson = hasPersonalProfile(subject) && wordsIn(subject, NAME).length > 0;
    const matches = known.flatMap((other, position) => {
      if (!mayBeOne(other, subject)) return [];
      const common = Object.keys(subject).filter((column) => other[column]);
      const equal = common.filter((column) => other[column] === subject[column]).length;
      // An agent that lists two rows at once means two, whatever the column that tells them apart.
      const isAnother = written.has(position) && equal < common.length && !isPerson;
      return isAnother ? [] : { position, equal };
    });
    const [match] = matches.sort((one, other) => other.equal - one.equal || other.position - one.position);
    const position = match?.position ?? rows.length;
    if (!match && known.some((other, index) => !written.has(index) && isNamesake(other, subject)))
      namesakes.push(onOneLine(Object.values(row).filter(Boolean).slice(0, 3).join(', ')));
    const saved = rows[position] ?? {};
    const news = Object.entries(row).filter(
      ([column, cell]) => !saved[column] || !NOT_FOUND.test(cell.trim()),
    );
    const lost = news
      .filter(([column]) => {
        const before = known[position]?.[columnId(column)];
        return before && before !== subject[columnId(column)];
      })
      .map(([column]) => `${column} was "${saved[column]}"`);
    if (lost.length > 0)
      replaced.push(onOneLine(`${Object.values(saved).find(Boolean)}: ${lost.join(', ')}`));
    const merged = { ...saved, ...Object.fromEntries(news) };
    rows[position] = merged;
    known[position] = comparable(merged);
    written.add(position);
  }
  const added = rows.length - table.rows.length;
  const headers = [...new Set([...table.headers, ...plain.flatMap(Object.keys)])];
  return { headers, rows, added, updated: incoming.length - added, replaced, namesakes };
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
