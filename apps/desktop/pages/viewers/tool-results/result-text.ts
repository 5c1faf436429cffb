import { tryParseExactJson } from '@ostral/core/json/exact-json';
import { compactWhitespace } from '@ostral/core/text/compact-whitespace';

/** The list or object that a text holds, else the text itself. */
export function parseIfStructured(text: string): unknown {
  return (/^\s*[[{]/.test(text) && tryParseExactJson(text)) || text;
}

export function asText(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined;
}

/** The first of these fields that holds more than white space. */
export function firstText(record: Record<string, unknown>, keys: readonly string[]): string | undefined {
  return keys.map((key) => asText(record[key])).find((text) => text?.trim());
}

/** At most `max` characters, the ellipsis included. */
export function truncateText(text: string, max: number): string {
  return text.length > max ? `${text.slice(0, max - 1)}…` : text;
}

export function humanizeKey(key: string): string {
  const words = compactWhitespace(key.replace(/[-_]+/g, ' ').replace(/([a-z\d])([A-Z])/g, '$1 $2'));
  return words.toLowerCase().replace(/(^| )\S/g, (start) => start.toUpperCase());
}
