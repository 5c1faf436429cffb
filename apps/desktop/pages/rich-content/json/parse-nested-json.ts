import { parseExactJson } from '@ostral/core/json/exact-json';
import { isRecord } from '@ostral/core/json/is-record';

/** Unpacks every text that holds a serialised object or list, as the results of tools often do. */
export function parseNestedJson(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(parseNestedJson);
  if (isRecord(value))
    return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, parseNestedJson(field)]));
  if (typeof value !== 'string' || !/^\s*[[{]/.test(value)) return value;
  try {
    return parseNestedJson(parseExactJson(value.trim()));
  } catch {
    return value;
  }
}
