/*
 * Runs three passes over the engine's rows: display extras, session file paths, then the
 * application's own rows. The insertions come last, so those rows appear as they were stored,
 * without going through the first two passes. A missing sidecar adds nothing.
 */
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { OstralSidecar } from '../sidecar';
import { hydrateOstralTranscriptExtensions } from './entry-extensions';
import { applySessionFileRefOverrides } from './file-ref-overrides';
import { applyOstralTranscriptInsertions } from './insertions';

/** Merges what only the application knows into the engine's rows. */
export function hydrateOstralTranscript(
  engineEntries: readonly SessionEntry[],
  sidecar: Partial<OstralSidecar> | null | undefined,
): SessionEntry[] {
  const presented = hydrateOstralTranscriptExtensions(engineEntries, sidecar?.entryExtensionsByUuid);
  const withFileRefs = applySessionFileRefOverrides(presented, sidecar?.sessionFileRefsByToolUseId);
  return applyOstralTranscriptInsertions(withFileRefs, sidecar?.ostralTranscriptInsertions);
}
