import { isRecord } from './is-record';
import { tryParseJson } from './try-parse-json';

/** The object that a text holds; undefined for any other JSON, and for text that is still streaming in. */
export function parseJsonObject(text: string): Record<string, unknown> | undefined {
  const value = tryParseJson(text);
  return isRecord(value) ? value : undefined;
}
