import { isRecord } from '@ostral/core/json/is-record';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { buildOstralTranscriptExtensions } from './entry-extensions';
import { buildSessionFileRefOverrides } from './file-ref-overrides';
import { hydrateOstralTranscript } from './hydrate-transcript';
import { buildOstralTranscriptInsertions } from './insertions';

/** The engine copies a message under a new uuid, and notes the old one. */
function originalUuid(copy: SessionEntry): string | undefined {
  const origin = 'forkedFrom' in copy && isRecord(copy.forkedFrom) ? copy.forkedFrom.messageUuid : undefined;
  return typeof origin === 'string' ? origin : undefined;
}

/** Gives the copied rows of a fork what only the application knows of the original ones. */
export function hydrateForkedTranscript(
  copies: readonly SessionEntry[],
  originals: readonly SessionEntry[],
): SessionEntry[] {
  const copiesByOriginal = new Map(copies.map((copy) => [originalUuid(copy) ?? copy.uuid, copy]));
  const copied = originals.slice(0, originals.findLastIndex(({ uuid }) => copiesByOriginal.has(uuid)) + 1);
  const hydrated = hydrateOstralTranscript(
    [...copiesByOriginal].map(([uuid, copy]) => ({ ...copy, uuid })),
    {
      entryExtensionsByUuid: buildOstralTranscriptExtensions(copied),
      sessionFileRefsByToolUseId: buildSessionFileRefOverrides(copied),
      ostralTranscriptInsertions: buildOstralTranscriptInsertions(copied),
    },
  );
  return hydrated.map((entry) => ({ ...entry, uuid: copiesByOriginal.get(entry.uuid)?.uuid ?? entry.uuid }));
}
