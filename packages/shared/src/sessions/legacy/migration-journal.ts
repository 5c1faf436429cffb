/*
 * Appends a JSON line to the journal in the session folder for each call. The time is added here,
 * so callers pass only what was migrated and how it ended.
 */
import { appendFileSync } from 'node:fs';
import { join } from 'node:path';
import { getSessionPath } from '../session-paths';

interface MigrationJournalEntry {
  at: string;
  kind: 'legacy_record_to_ostral_sidecar' | 'legacy_jsonl_metadata_to_ostral_sidecar';
  source: string;
  target: string;
  status: 'migrated' | 'missing_sdk_binding';
  /**
   * Given by the JSONL migration on success; the record migration leaves it out.
   */
  sdkSessionId?: string;
}

export function appendSessionMigrationJournal(
  workspaceRootPath: string,
  sessionId: string,
  entry: Omit<MigrationJournalEntry, 'at'>,
): void {
  try {
    const path = join(getSessionPath(workspaceRootPath, sessionId), 'session.migrations.jsonl');
    appendFileSync(path, `${JSON.stringify({ at: new Date().toISOString(), ...entry })}\n`);
  } catch {
    // A migration counts as done even without its journal line.
  }
}
