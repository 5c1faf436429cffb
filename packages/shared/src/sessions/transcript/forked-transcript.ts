import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { buildOstralTranscriptExtensions } from './entry-extensions';
import { buildSessionFileRefOverrides } from './file-ref-overrides';
import { hydrateOstralTranscript } from './hydrate-transcript';
import { buildOstralTranscriptInsertions } from './insertions';

/** Gives the copied rows of a fork, which kept their uuids, what only the application knows of the original ones. */
export function hydrateForkedTranscript(
  copies: readonly SessionEntry[],
  originals: readonly SessionEntry[],
): SessionEntry[] {
  const copiedUuids = new Set(copies.map(({ uuid }) => uuid));
  const copied = originals.slice(0, originals.findLastIndex(({ uuid }) => copiedUuids.has(uuid)) + 1);
  return hydrateOstralTranscript(copies, {
    entryExtensionsByUuid: buildOstralTranscriptExtensions(copied),
    sessionFileRefsByToolUseId: buildSessionFileRefOverrides(copied),
    ostralTranscriptInsertions: buildOstralTranscriptInsertions(copied),
  });
}
