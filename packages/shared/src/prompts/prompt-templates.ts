import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { getConfigDir } from '../config/config-dir';
import { getBundledAssetsDir } from '../paths/bundled-assets';
import { getContactsFilePath, healContactsFile, migrateLegacyContactsFile } from './contacts-file';
import { type ContactsTable, parseContactsTable } from './contacts-table';
import { seedDefaultMemories } from './default-memories';
import { readFileCached } from './file-cache';

/** "core" is the agent's product instruction, "relationship" the contacts table. */
type PromptTemplateKey = 'core' | 'relationship';

let preparedConfigDir: string | undefined;

/** Prepares the memory folder once per run. A step that throws is tried again at the next call. */
export function ensurePromptTemplates(): void {
  if (preparedConfigDir === getConfigDir()) return;
  migrateLegacyContactsFile();
  healContactsFile();
  seedDefaultMemories();
  preparedConfigDir = getConfigDir();
}

export function getPromptTemplatePath(key: PromptTemplateKey): string {
  if (key === 'relationship') return getContactsFilePath();
  return join(getBundledAssetsDir('prompts') ?? join(getConfigDir(), 'prompts'), 'CORE.md');
}

/** Empty when the file is missing. */
export function readPromptTemplate(key: PromptTemplateKey): string {
  ensurePromptTemplates();
  // The agent can write to the configuration folder, so its instruction never comes from there.
  if (key === 'core' && !getBundledAssetsDir('prompts')) return '';
  const path = getPromptTemplatePath(key);
  return existsSync(path) ? readFileCached(path) : '';
}

export const readContactsTable = (): ContactsTable => parseContactsTable(readPromptTemplate('relationship'));
