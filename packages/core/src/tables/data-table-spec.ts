import { parseExactJson, tryParseExactJson } from '../json/exact-json';
import { isRecord } from '../json/is-record';
import { fieldsOf, optionalString } from '../json/loose-values';
import { stripBom } from '../json/safe-json-parse';
import { cellOf, isEmpty, toNumber } from './cell-value';

const COLUMN_TYPES = [
  'text',
  'number',
  'currency',
  'percent',
  'date',
  'boolean',
  'badge',
  'formula',
] as const;
const ALIGNMENTS = ['left', 'center', 'right'] as const;

export type ColumnType = (typeof COLUMN_TYPES)[number];
export type Alignment = (typeof ALIGNMENTS)[number];
export type DataTableRow = Record<string, unknown>;

export interface DataTableColumn {
  key: string;
  label: string;
  type: ColumnType;
  align?: Alignment;
  /** The ISO code of a currency column's money; US dollars when absent. */
  currency?: string;
  /** Whether one of a currency column's amounts has cents: then all show theirs, so that the figures stand in line. */
  hasCents?: boolean;
  /** Whether a number column's figures can all be years, in which "2,026" would be none. */
  hasYears?: boolean;
}

export interface DataTableData {
  /** Names a data table. */
  title?: string;
  /** With `sheetName`, names a spreadsheet. */
  filename?: string;
  sheetName?: string;
  columns: DataTableColumn[];
  rows: DataTableRow[];
}

/** The body of a "datatable" or "spreadsheet" block. With `src`, the rows come from that JSON file. */
interface DataTableSpec extends DataTableData {
  src?: string;
}

function readColumn(entry: unknown): DataTableColumn | undefined {
  // As pandas lists them.
  if (typeof entry === 'string') return { key: entry, label: entry, type: 'text' };
  if (!isRecord(entry) || typeof entry.key !== 'string') return undefined;
  return {
    key: entry.key,
    label: String(entry.label ?? entry.key),
    type: COLUMN_TYPES.find((type) => type === entry.type) ?? 'text',
    align: ALIGNMENTS.find((align) => align === entry.align),
    currency: /^[A-Za-z]{3}$/.test(String(entry.currency)) ? String(entry.currency).toUpperCase() : undefined,
  };
}

/** A column with a text such as "01067" has postcodes, articles or telephone numbers, and no quantities. */
const isCode = (value: unknown) => typeof value === 'string' && /^\s*0\d/.test(value);

function isYear(value: unknown): boolean {
  const number = toNumber(value);
  return number === undefined ? isEmpty(value) : number % 1 === 0 && number >= 1900 && number <= 2100;
}

/** With what only all of its cells together tell. */
function fitToRows(column: DataTableColumn, rows: readonly DataTableRow[]): DataTableColumn {
  const cells = rows.map((row) => cellOf(row, column.key));
  switch (column.type) {
    case 'number':
      return cells.some(isCode) ? { ...column, type: 'text' } : { ...column, hasYears: cells.every(isYear) };
    case 'currency':
      return { ...column, hasCents: cells.some((cell) => (toNumber(cell) ?? 0) % 1 !== 0) };
    default:
      return column;
  }
}

/** Undefined when a row or a column is malformed: leaving it out would hide data without a word. */
function readTable(body: Record<string, unknown>): DataTableData | undefined {
  const columns = Array.isArray(body.columns) ? body.columns.map(readColumn) : [];
  const rows: unknown[] = Array.isArray(body.rows) ? body.rows : [];
  if (!columns.every((column) => column !== undefined) || !rows.every(isRecord)) return undefined;
  return {
    title: optionalString(body.title),
    filename: optionalString(body.filename),
    sheetName: optionalString(body.sheetName),
    columns: columns.map((column) => fitToRows(column, rows)),
    rows,
  };
}

export function parseDataTableSpec(text: string): DataTableSpec | undefined {
  const body = fieldsOf(tryParseExactJson(text));
  const src = optionalString(body.src) || undefined;
  if (!src && !(Array.isArray(body.columns) && Array.isArray(body.rows))) return undefined;
  const table = readTable(body);
  return table && { ...table, src };
}

export type TableKind = 'datatable' | 'spreadsheet';

const TEXT_OR_NO_NUMBER = /"(?:[^"\\]|\\.)*"|-?\b(?:NaN|Infinity)\b/g;

/** Python writes "NaN" where a number is missing, which is no JSON. */
function parseWrittenJson(text: string): unknown {
  if (!/\b(?:NaN|Infinity)\b/.test(text)) return parseExactJson(text);
  return parseExactJson(text.replace(TEXT_OR_NO_NUMBER, (token) => (token.startsWith('"') ? token : 'null')));
}

/** Reads a bare list of rows, or an object like a block's body. Throws with the sentence that the block shows. */
export function parseDataTableFile(text: string, kind: TableKind): DataTableData {
  let value: unknown;
  try {
    value = parseWrittenJson(stripBom(text));
  } catch (cause) {
    throw new Error('Failed to parse data file as JSON', { cause });
  }
  const body = Array.isArray(value) ? { rows: value } : value;
  // What pandas writes as "data" would be an empty table.
  const table = isRecord(body) && !(body.data && !body.rows) ? readTable(body) : undefined;
  if (!table) throw new Error(`File does not contain valid ${kind} data`);
  return table;
}

/** What the block says wins over what its file says, except for the rows. */
export function resolveDataTable(
  spec: DataTableSpec | undefined,
  file: DataTableData | undefined,
): DataTableData | undefined {
  if (!spec?.src) return spec;
  return (
    file && {
      title: spec.title ?? file.title,
      filename: spec.filename ?? file.filename,
      sheetName: spec.sheetName ?? file.sheetName,
      columns:
        spec.columns.length > 0 ? spec.columns.map((column) => fitToRows(column, file.rows)) : file.columns,
      rows: file.rows,
    }
  );
}
