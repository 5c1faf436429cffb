import { formatExactJson } from '../json/exact-json';
import type { DataTableRow } from './data-table-spec';

/** Own fields only, so that a column called "constructor" is not filled from the prototype. */
export function cellOf(row: DataTableRow, key: string): unknown {
  return Object.hasOwn(row, key) ? row[key] : undefined;
}

export function isEmpty(value: unknown): boolean {
  return value === null || value === undefined || (typeof value === 'string' && value.trim() === '');
}

export function displayText(value: unknown): string {
  if (Array.isArray(value)) return value.map(displayText).join(',');
  if (isEmpty(value)) return '';
  return typeof value === 'object' ? formatExactJson(value).replace(/\n */g, ' ') : String(value);
}

export function toNumber(value: unknown): number | undefined {
  const number = isEmpty(value) || typeof value === 'object' ? Number.NaN : Number(value);
  return Number.isNaN(number) ? undefined : number;
}

/** Like `toNumber`, but a whole number that is too long for one keeps its digits. */
export function toExactNumber(value: unknown): number | bigint | undefined {
  const number = toNumber(value);
  const isLong = /^\s*-?\d+\s*$/.test(String(value)) && !Number.isSafeInteger(number);
  return isLong && number !== undefined ? BigInt(String(value)) : number;
}

/** Undefined for any other word, such as "nein", which can say either. */
export function toTruth(value: unknown): boolean | undefined {
  if (typeof value !== 'string') return Boolean(value);
  if (/^\s*(?:true|yes|1)\s*$/i.test(value)) return true;
  return /^\s*(?:(?:false|no|0)\s*)?$/i.test(value) ? false : undefined;
}
