/*
 * Moves the contacts of old JSON Lines caches into the contacts file and then deletes those
 * caches. Each path is handled on its own, so a failure at one is logged and the other still gets
 * its turn.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { getConfigDir, getMemoryDir } from '@ostral/shared/config/config-dir';
import { mainLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { isReachable } from './address-book';
import { mergeIntoContactsFile } from './merge-contacts';

/**
 * Absent or mistyped fields become empty, but a line without a name is dropped.
 */
const text = z.string().catch('');
const list = z.array(z.string()).catch([]);
const recordSchema = z.object({
  cards: list,
  name: z.string(),
  org: text,
  title: text,
  phones: list,
  emails: list,
});

function migrate(path: string): void {
  const contacts = readFileSync(path, 'utf8')
    .split('\n')
    .flatMap((line) => recordSchema.safeParse(tryParseJson(line)).data ?? [])
    .filter(isReachable);
  if (contacts.length > 0) {
    // Without stamps the merge only adds, so entries already in the file stay.
    mergeIntoContactsFile(contacts);
    mainLog.info(`[contacts] Migrated ${contacts.length} contacts from ${path} into contacts.md`);
  }
  // Deleting comes last, so a merge that throws leaves the cache for another try.
  rmSync(path);
  rmSync(path.replace(/\.jsonl$/, '-meta.json'), { force: true });
}

/** Folds the caches of earlier versions into the contacts file. One that fails is tried again at the next start. */
export function migrateOldContactsCache(): void {
  for (const path of [
    join(getConfigDir(), 'contacts.jsonl'),
    join(getMemoryDir(), 'data', 'contacts.jsonl'),
  ]) {
    try {
      if (existsSync(path)) migrate(path);
    } catch (error) {
      mainLog.warn(`[contacts] Migration from ${path} failed: ${toErrorMessage(error)}`);
    }
  }
}
