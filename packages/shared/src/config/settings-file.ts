import { existsSync } from 'node:fs';
import { isDeepStrictEqual } from 'node:util';
import { isRecord } from '@ostral/core/json/is-record';
import type { z } from 'zod';
import { atomicWriteJsonSync } from '../files/atomic-write';
import { readJsonFileSync } from '../files/read-json';
import { keepCopy } from '../files/set-aside';

type JsonObject = Record<string, unknown>;

/** The JSON object in the file; null when it is missing, unreadable or holds anything else. */
export function readSettingsFile(filePath: string): JsonObject | null {
  try {
    const content = readJsonFileSync(filePath);
    return isRecord(content) ? content : null;
  } catch {
    return null;
  }
}

/** True when the schema can use all that the content holds. Null counts as absent. */
export function isWhole(schema: z.ZodType, content: unknown): boolean {
  const withoutNulls = (value: unknown) =>
    JSON.parse(JSON.stringify(value, (_key, member: unknown) => member ?? undefined));
  const read = schema.safeParse(content);
  return read.success && isDeepStrictEqual(withoutNulls(read.data), withoutNulls(content));
}

/**
 * Replaces a file that people also edit by hand. What is there and unusable was not part of the value
 * being saved, so a copy is kept first: a typo must not cost the user the file.
 */
export function writeSettingsFile(
  filePath: string,
  value: object,
  isUsable: (content: JsonObject) => boolean = () => true,
  { flush = true } = {},
): void {
  if (existsSync(filePath)) {
    const current = readSettingsFile(filePath);
    if (!current || !isUsable(current)) keepCopy(filePath);
  }
  atomicWriteJsonSync(filePath, value, { trailingNewline: false, flush });
}
