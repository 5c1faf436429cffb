import { getTaskNotificationTaskId, isTaskNotificationEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { buildOstralTranscriptExtensions } from './entry-extensions';
import { buildSessionFileRefOverrides } from './file-ref-overrides';
import { hydrateOstralTranscript } from './hydrate-transcript';
import { buildOstralTranscriptInsertions } from './insertions';

/**
 * Gives the copied rows of a fork, which kept their uuids, what only the application knows of the original ones. The
 * engine writes the end of a background command down below the reply that it was giving, and so perhaps not in the copy.
 */
export function hydrateForkedTranscript(
  copies: readonly SessionEntry[],
  originals: readonly SessionEntry[],
): SessionEntry[] {
  const copiedUuids = new Set(copies.map(({ uuid }) => uuid));
  const copiedEnds = new Set(copies.map(getTaskNotificationTaskId));
  const copied = originals
    .slice(0, originals.findLastIndex(({ uuid }) => copiedUuids.has(uuid)) + 1)
    .map((entry) =>
      isTaskNotificationEntry(entry) && !copiedEnds.has(getTaskNotificationTaskId(entry))
        ? { ...entry, isKept: true }
        : entry,
    );
  return hydrateOstralTranscript(copies, {
    entryExtensionsByUuid: buildOstralTranscriptExtensions(copied),
    sessionFileRefsByToolUseId: buildSessionFileRefOverrides(copied),
    ostralTranscriptInsertions: buildOstralTranscriptInsertions(copied),
  });
}
