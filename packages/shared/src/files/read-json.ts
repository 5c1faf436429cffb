import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { safeJsonParse } from '@ostral/core/json/safe-json-parse';

/** Throws when the file cannot be read or is not JSON; each caller chooses its own fallback. */
export function readJsonFileSync(filePath: string): unknown {
  return safeJsonParse(readFileSync(filePath, 'utf8'));
}

export async function readJsonFile(filePath: string): Promise<unknown> {
  return safeJsonParse(await readFile(filePath, 'utf8'));
}
