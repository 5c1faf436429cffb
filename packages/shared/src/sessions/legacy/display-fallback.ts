/*
 * Serves as a substitute source for display: it finds the old file in the session folder, makes
 * sure that it belongs to the same conversation, and projects its messages into entries.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { LEGACY_SESSION_JSONL_FILENAME } from '../session-paths';
import type { OstralSidecar } from '../sidecar';
import { projectLegacyMessagesForDisplay } from './message-rows';
import { readSessionHeader, readSessionMessages } from './session-jsonl';

export const LEGACY_TRANSCRIPT_DISPLAY_FALLBACK_EVENT = 'legacy_transcript_display_fallback';

/** The conversation as "session.jsonl" holds it, for a session whose engine transcript is gone. */
export function readLegacyTranscriptDisplayFallback(
  sessionDir: string,
  sidecar: OstralSidecar | null,
): { entries: SessionEntry[]; legacyMessageCount: number } | undefined {
  const path = join(sessionDir, LEGACY_SESSION_JSONL_FILENAME);
  if (!sidecar?.sdkSessionId || !existsSync(path)) return undefined;
  const header = readSessionHeader(path);
  // Both ids must match, or the messages of another conversation could be shown. An unreadable
  // header, being undefined or null, fails here too.
  if (header?.id !== sidecar.sessionId || header?.sdkSessionId !== sidecar.sdkSessionId) return undefined;
  const messages = readSessionMessages(path);
  const entries = projectLegacyMessagesForDisplay(messages, sidecar.sdkSessionId);
  // The count is of the messages read, which may differ from the number of entries.
  return entries.length > 0 ? { entries, legacyMessageCount: messages.length } : undefined;
}
