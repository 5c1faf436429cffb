/*
 * Keeps the slugs of rejected connections in a set in memory and in `auth-failed.json` in the
 * configuration folder. A real change to the set is saved and then announced to the listeners;
 * marking a slug twice or clearing an unmarked one does neither.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { readJsonFileSync } from '@ostral/shared/files/read-json';
import { debug } from '@ostral/shared/logging/debug';

/** The connections whose credentials the provider has rejected, mirrored to a file so that a restart remembers. */
let record: { file: string; slugs: Set<string> } | undefined;
const listeners = new Set<() => void>();

/**
 * A missing or malformed file counts as empty, and entries that are not strings are dropped:
 * `["custom", 5]` gives `["custom"]`.
 */
function readSlugs(file: string): string[] {
  try {
    const content = readJsonFileSync(file);
    return Array.isArray(content) ? content.filter((slug) => typeof slug === 'string') : [];
  } catch {
    return [];
  }
}

function load() {
  const file = join(getConfigDir(), 'auth-failed.json');
  // The file is read again only when its path differs from the remembered one.
  if (record?.file !== file) record = { file, slugs: new Set(readSlugs(file)) };
  return record;
}

function saveAndNotify(): void {
  const { file, slugs } = load();
  try {
    // An empty set is stored as no file at all; `force` tolerates that there is none.
    if (slugs.size === 0) rmSync(file, { force: true });
    else atomicWriteFileSync(file, JSON.stringify([...slugs]));
  } catch (error) {
    // The set in memory still holds the change, so the listeners are called all the same.
    debug('[llm] Could not save auth-failed.json:', error);
  }
  for (const listener of listeners) listener();
}

export function isConnectionAuthFailed(slug: string): boolean {
  return load().slugs.has(slug);
}

export function markConnectionAuthFailed(slug: string): void {
  if (isConnectionAuthFailed(slug)) return;
  load().slugs.add(slug);
  saveAndNotify();
}

export function clearConnectionAuthFailed(slug: string): void {
  if (load().slugs.delete(slug)) saveAndNotify();
}

export function onConnectionAuthFailedChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
