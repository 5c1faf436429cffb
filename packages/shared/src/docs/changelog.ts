/*
 * Loads the bundled release notes once, copies them into the configuration folder and serves the
 * newest as entries. Both uses share the cached set, so either may come first.
 */
import { join } from 'node:path';
import type { ChangelogEntry } from '@ostral/core/docs/changelog-entry';
import { getConfigDir } from '../config/config-dir';
import { debug } from '../logging/debug';
import { newestEntries } from './changelog-entries';
import { loadResourceSet, type ResourceSet, writeResourceSet } from './resource-set';

let bundledNotes: ResourceSet | undefined;
let initialized = false;

function getBundledNotes(): ResourceSet {
  bundledNotes ??= loadResourceSet('changelog', '.md');
  return bundledNotes;
}

/** Puts the release notes where the agent can read them, once per run. */
export function initializeChangelog(): void {
  if (initialized) return;
  // Set before the write, so a write that throws is not attempted again in this run.
  initialized = true;
  const notes = getBundledNotes();
  writeResourceSet(notes, join(getConfigDir(), 'changelog'));
  debug(`[changelog] Synced ${notes.size} changelog entries`);
}

export function getChangelogEntries(): ChangelogEntry[] {
  return newestEntries(getBundledNotes());
}
