import { existsSync } from 'node:fs';
import { isRecord } from '@ostral/core/json/is-record';
import { atomicWriteJsonSync } from '../files/atomic-write';
import { readJsonFileSync } from '../files/read-json';
import { setAside } from '../files/set-aside';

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

/**
 * Replaces a file that people also edit by hand. What is there and unusable was not part of the value
 * being saved, so it is set aside first: a typo must not cost the user the file.
 */
export function writeSettingsFile(
  filePath: string,
  value: object,
  isUsable: (content: JsonObject) => boolean = () => true,
): void {
  if (existsSync(filePath)) {
    const current = readSettingsFile(filePath);
    if (!current || !isUsable(current)) setAside(filePath);
  }
  atomicWriteJsonSync(filePath, value, { trailingNewline: false });
}
