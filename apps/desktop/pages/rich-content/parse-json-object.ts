import { isRecord } from '@ostral/core/json/is-record';
import { tryParseJson } from '@ostral/core/json/try-parse-json';

/** The object that a text holds; undefined for any other JSON, and for text that is still streaming in. */
export function parseJsonObject(text: string): Record<string, unknown> | undefined {
  const value = tryParseJson(text);
  return isRecord(value) ? value : undefined;
}

export function optionalText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}
