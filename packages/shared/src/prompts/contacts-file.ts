import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { getConfigDir, getMemoryDir } from '../config/config-dir';
import { atomicWriteFileSync } from '../files/atomic-write';
import { debug } from '../logging/debug';
import {
  DEFAULT_CONTACTS_FRONT_MATTER,
  formatContactsTable,
  isLegacyContactsTable,
  parseContactsTable,
} from './contacts-table';
import { forgetCachedFile } from './file-cache';

export const getContactsFilePath = (): string => join(getMemoryDir(), 'contacts.md');

export function invalidateContactsCache(): void {
  forgetCachedFile(getContactsFilePath());
}

/** One that says the same keeps its time, by which agents know that somebody has changed it. */
export function writeContactsFile(text: string): void {
  const path = getContactsFilePath();
  if (existsSync(path) && readFileSync(path, 'utf8') === text) return;
  mkdirSync(getMemoryDir(), { recursive: true });
  atomicWriteFileSync(path, text);
  invalidateContactsCache();
}

/** Earlier versions kept the table among the prompts. */
export function migrateLegacyContactsFile(): void {
  const legacyPath = join(getConfigDir(), 'prompts', 'RELATIONSHIP.md');
  if (existsSync(getContactsFilePath()) || !existsSync(legacyPath)) return;
  try {
    const text = readFileSync(legacyPath, 'utf8');
    writeContactsFile(text.startsWith('---') ? text : DEFAULT_CONTACTS_FRONT_MATTER + text);
    rmSync(legacyPath);
  } catch (error) {
    debug('[prompts] Failed to migrate legacy RELATIONSHIP.md', error);
  }
}

/** Creates the table, or puts it back into shape after the agent's or the user's edits. */
export function healContactsFile(): void {
  const path = getContactsFilePath();
  let content: string;
  try {
    content = existsSync(path) ? readFileSync(path, 'utf8') : '';
  } catch {
    return;
  }
  const table = parseContactsTable(content);
  const text = formatContactsTable(table);
  if (text === content) return;
  writeContactsFile(text);
  const origin = isLegacyContactsTable(content) ? ' (migrated from old format)' : '';
  debug(`[prompts] Healed contacts.md: ${table.rows.length} entries${origin}`);
}
