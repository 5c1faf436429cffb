import { join } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import { getConfigDir } from './config-dir';
import { ensureConfigDir } from './ensure-config-dir';
import { readSettingsFile, writeSettingsFile } from './settings-file';

function getDraftsPath(): string {
  return join(getConfigDir(), 'drafts.json');
}

/** Session id → unsent composer text, in one read of the file. */
export function getAllSessionDrafts(): Map<string, string> {
  const stored = readSettingsFile(getDraftsPath())?.drafts;
  const drafts = new Map<string, string>();
  for (const [sessionId, text] of Object.entries(isRecord(stored) ? stored : {})) {
    if (typeof text === 'string') drafts.set(sessionId, text);
  }
  return drafts;
}

export function getSessionDraft(sessionId: string): string | null {
  return getAllSessionDrafts().get(sessionId) ?? null;
}

/** An empty text removes the draft. */
export function setSessionDraft(sessionId: string, text: string): void {
  const drafts = getAllSessionDrafts();
  if (text) drafts.set(sessionId, text);
  else if (!drafts.delete(sessionId)) return;
  ensureConfigDir();
  const file = { drafts: Object.fromEntries(drafts), updatedAt: Date.now() };
  writeSettingsFile(
    getDraftsPath(),
    file,
    ({ drafts }) => isRecord(drafts) && Object.values(drafts).every((draft) => typeof draft === 'string'),
    // Each message that is sent ends a draft, and must not wait for the disk.
    { flush: false },
  );
}
