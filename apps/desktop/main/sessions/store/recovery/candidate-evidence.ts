/*
 * Weighs one candidate engine transcript against what a session's sidecar remembers, and names the
 * kind of evidence that ties them together. The caller supplies the sidecar, the candidate's rows
 * and two signatures, the stored one and the one computed for the candidate. weighCandidate tries
 * its checks in turn and returns the first that holds. The looser checks lean on the preview and
 * the time of the last message; either may be unknown, so their verdicts can be undefined as well
 * as true or false. Nothing is read from disk or kept between calls.
 */
import {
  deriveSessionPreview,
  SESSION_PREVIEW_MAX_LENGTH,
  visibleSessionEntryText,
} from '@ostral/core/sessions/session-preview';
import { compactWhitespace } from '@ostral/core/text/compact-whitespace';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { OstralSidecar } from '@ostral/shared/sessions/sidecar';
import {
  compareLocalSdkTranscriptConvergenceSignatures,
  type TranscriptConvergenceSignature,
} from '@ostral/shared/sessions/transcript/convergence-signature';
import {
  isWellFormedInsertion,
  OSTRAL_TRANSCRIPT_INSERTION_SUBTYPES,
  type OstralTranscriptInsertion,
} from '@ostral/shared/sessions/transcript/insertions';
import type { EvidenceLevel, RecoveryPassOptions } from './recovery-result';

const RECOVERY_LAST_MESSAGE_TOLERANCE_MS = 60_000;

interface Comparison {
  sidecar: OstralSidecar;
  /** The candidate's rows, without the application's own. */
  rows: readonly SessionEntry[];
  /**
   * The signature stored in the sidecar; actual is computed from the candidate after the sidecar's
   * application rows are put back, so its count can exceed rows.length.
   */
  expected: TranscriptConvergenceSignature;
  actual: TranscriptConvergenceSignature;
}

/** Undefined when the sidecar holds nothing to compare with. */
type Verdict = boolean | undefined;

/**
 * Both sides of a preview comparison go through here, so they are cut at the same length; missing
 * text becomes the empty string.
 */
const normalizePreview = (text = '') => compactWhitespace(text).slice(0, SESSION_PREVIEW_MAX_LENGTH);

/** Sidecars keep the latest message as their preview, but older ones kept the first user message. */
function matchesSidecarPreview({ sidecar, rows }: Comparison): Verdict {
  const preview = normalizePreview(sidecar.preview);
  // Undefined rather than false, so that a sidecar without a preview can still be confirmed by its
  // time.
  if (!preview) return undefined;
  const firstUserRow = rows.find((row) => row.type === 'user' && visibleSessionEntryText(row));
  // Either text may be the shorter one: a stored "Ques" fits "Question", and the reverse fits too.
  // Empty texts are ruled out first, because every string starts with the empty string.
  return [firstUserRow && visibleSessionEntryText(firstUserRow), deriveSessionPreview(rows)]
    .map((text) => normalizePreview(text))
    .some((text) => text !== '' && (text.startsWith(preview) || preview.startsWith(text)));
}

/** NaN when either time is unknown. */
function msAfterLastMessage({ sidecar, rows }: Comparison): number {
  const timestamp = rows.at(-1)?.timestamp;
  // A missing timestamp, or no rows at all, parses as NaN, which then carries through the
  // subtraction.
  const lastRowAt = typeof timestamp === 'number' ? timestamp : Date.parse(timestamp ?? '');
  return lastRowAt - (sidecar.lastMessageAt ?? Number.NaN);
}

function matchesSidecarLastMessageAt(comparison: Comparison): Verdict {
  if (typeof comparison.sidecar.lastMessageAt !== 'number') return undefined;
  // NaN fails this comparison, so a row without a readable time counts as a mismatch once the
  // sidecar has a time. A gap of exactly 60,000 ms, before or after, still passes.
  return Math.abs(msAfterLastMessage(comparison)) <= RECOVERY_LAST_MESSAGE_TOLERANCE_MS;
}

const endsWithEngineRow = ({ lastEntryKind }: TranscriptConvergenceSignature) =>
  lastEntryKind === 'user' || lastEntryKind === 'assistant';

const endsWithOwnRow = ({ lastEntryKind = '' }: TranscriptConvergenceSignature) =>
  lastEntryKind.startsWith('system:') &&
  OSTRAL_TRANSCRIPT_INSERTION_SUBTYPES.has(lastEntryKind.slice('system:'.length));

/**
 * Compares only the count and the id and kind of the last row, so a transcript whose wording
 * changed under the same ids still matches.
 */
function matchesDurableShape({ sidecar, rows, expected, actual }: Comparison): boolean {
  // Without this, two signatures that both lack an id or a kind would compare as equal on it.
  if (!expected.lastEntryUuid || !expected.lastEntryKind) return false;
  // An application row whose anchor is missing lands at the end of any transcript, so it proves nothing.
  const ownLastRow = storedInsertions(sidecar).find(({ entry }) => entry.uuid === expected.lastEntryUuid);
  const anchor = ownLastRow?.anchor;
  if (anchor && 'uuid' in anchor && !rows.some((row) => row.uuid === anchor.uuid)) return false;
  return (
    expected.entryCount === actual.entryCount &&
    expected.lastEntryUuid === actual.lastEntryUuid &&
    expected.lastEntryKind === actual.lastEntryKind
  );
}

/**
 * Stands in for the last row's id when that differs: the count and last kind must agree, and the
 * sidecar's other facts must back them.
 */
function matchesSidecarTranscriptMetadata(comparison: Comparison): boolean {
  const { expected, actual } = comparison;
  if (expected.entryCount !== actual.entryCount || expected.lastEntryKind !== actual.lastEntryKind)
    return false;
  const verdicts = [matchesSidecarPreview(comparison), matchesSidecarLastMessageAt(comparison)];
  // At least one fact must confirm and none may contradict: true with undefined passes, true with
  // false fails, and two undefined verdicts fail.
  return verdicts.includes(true) && !verdicts.includes(false);
}

/**
 * The count is left out because it may be outdated. In return the preview must be confirmed, while
 * an unknown time is tolerated.
 */
function matchesStaleSidecarTranscriptMetadata(comparison: Comparison): boolean {
  const { expected, actual } = comparison;
  if (expected.lastEntryKind && actual.lastEntryKind && expected.lastEntryKind !== actual.lastEntryKind)
    return false;
  return matchesSidecarPreview(comparison) === true && matchesSidecarLastMessageAt(comparison) !== false;
}

/** The transcript has grown past the expected one, or lacks only its trailing application rows. */
function matchesOstralOnlyTailDriftTranscript(comparison: Comparison): boolean {
  const { expected, actual } = comparison;
  if (actual.entryCount === 0 || matchesSidecarPreview(comparison) !== true) return false;
  // A stored signature of 2 rows ending in an assistant row accepts a transcript of 3 with a
  // fitting preview.
  if (actual.entryCount >= expected.entryCount) return endsWithEngineRow(expected);
  // The negated comparison lets NaN through, so an unknown time does not block the match; written
  // with <= it would. A transcript that ends before the sidecar's last message also passes,
  // however early.
  return endsWithOwnRow(expected) && !(msAfterLastMessage(comparison) > RECOVERY_LAST_MESSAGE_TOLERANCE_MS);
}

function matchesPreviewSuperset(comparison: Comparison): boolean {
  const { expected, actual } = comparison;
  return (
    expected.entryCount > 0 &&
    actual.entryCount >= expected.entryCount &&
    matchesSidecarPreview(comparison) === true
  );
}

/**
 * Drops malformed items and turns anything but an array into an empty list, so callers can read
 * entry and anchor directly.
 */
export function storedInsertions({ ostralTranscriptInsertions }: OstralSidecar): OstralTranscriptInsertion[] {
  return Array.isArray(ostralTranscriptInsertions)
    ? ostralTranscriptInsertions.filter(isWellFormedInsertion)
    : [];
}

/** The evidence that a candidate is the session's transcript, if there is any. */
export function weighCandidate(
  comparison: Comparison,
  options: RecoveryPassOptions,
  isOnlyCandidate: boolean,
): EvidenceLevel | undefined {
  const { expected, actual } = comparison;
  if (expected.version !== actual.version) return undefined;
  // The comparison returns something truthy when the signatures differ, hence the negation.
  if (!compareLocalSdkTranscriptConvergenceSignatures(expected, actual)) return 'exact_signature';
  if (matchesDurableShape(comparison)) return 'durable_shape';
  if (matchesSidecarTranscriptMetadata(comparison)) return 'sidecar_metadata';
  if (options.allowStaleSignatureMetadataFallback && matchesStaleSidecarTranscriptMetadata(comparison)) {
    return 'stale_sidecar_metadata';
  }
  // The remaining checks ask too little to tell several transcripts apart, so they apply only to a
  // lone candidate.
  if (!isOnlyCandidate) return undefined;
  // A transcript that would pass both this check and the next is reported as tail drift, because
  // this one runs first.
  if (options.allowOstralOnlyTailDriftFallback && matchesOstralOnlyTailDriftTranscript(comparison)) {
    return 'ostral_only_tail_drift';
  }
  return options.allowUniquePreviewSupersetFallback && matchesPreviewSuperset(comparison)
    ? 'preview_superset'
    : undefined;
}
