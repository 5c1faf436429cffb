import { isNumericColumnType, withoutResidue } from './cell-format';
import { cellOf, displayText, isEmpty, toTruth } from './cell-value';
import type { ColumnType, DataTableColumn, DataTableRow } from './data-table-spec';

/** A spreadsheet shows 15 digits of a quantity, and zeros for the rest. A plain number has an exponent after 11. */
function isLongId(value: number, type: ColumnType): boolean {
  return Number.isSafeInteger(value) && Math.abs(value) >= (isNumericColumnType(type) ? 1e15 : 1e11);
}

/** Short enough to be one, and not an id or a code that only looks like one. */
const WRITTEN_NUMBER = /^\s*-?(?:0|[1-9]\d{0,14})(?:\.\d+)?\s*$/;

/** A number that the data holds as a text, as rows made from a CSV file do, could not be added up. */
export function exportedValue({ key, type }: DataTableColumn, row: DataTableRow): unknown {
  const value = withoutResidue(cellOf(row, key), type);
  return isNumericColumnType(type) && typeof value === 'string' && WRITTEN_NUMBER.test(value)
    ? Number(value)
    : value;
}

/** What a workbook holds of an exported value: a text stays one, whatever it looks like. */
export function workbookValue({ type }: DataTableColumn, value: unknown): string | number {
  const truth = type === 'boolean' ? toTruth(value) : undefined;
  if (truth !== undefined) return truth ? 'Yes' : 'No';
  if (typeof value === 'number' && Number.isFinite(value) && !isLongId(value, type)) return value;
  return displayText(value);
}

/** The attributes by which a cell of a copied table tells LibreOffice what it holds. */
export interface CopiedCellFormat {
  sdnum?: string;
  sdval?: number;
}

export const COPIED_AS_TEXT: CopiedCellFormat = { sdnum: '1033;0;@' };

/** A table that is copied into a workbook holds there what the downloaded one does. Dates are read as they are shown. */
export function copiedCellFormat(column: DataTableColumn, row: DataTableRow): CopiedCellFormat {
  const value = exportedValue(column, row);
  if (isEmpty(value) || column.type === 'date') return {};
  const content = workbookValue(column, value);
  if (typeof content === 'string') return COPIED_AS_TEXT;
  return { sdval: content, sdnum: column.type === 'percent' ? '1033;0;0.00%' : '1033;' };
}
