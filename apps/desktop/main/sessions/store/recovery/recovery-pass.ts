/*
 * Chooses which of several engine transcripts belongs to a session, or gives the reason why none
 * can be chosen. A lone candidate may be accepted unread if the options say so. Otherwise the
 * application's stored rows are followed to the engine sessions they name, and only when that
 * yields no single match are the candidates weighed against the stored signature. Counts gathered
 * along the way travel with the result.
 */
import { readSdkTranscriptFromBinding } from '@ostral/shared/sessions/engine/read-transcript';
import type { SdkTranscriptBinding } from '@ostral/shared/sessions/engine/sdk-session-store';
import type { OstralSidecar } from '@ostral/shared/sessions/sidecar';
import {
  buildLocalSdkTranscriptConvergenceSignature,
  type TranscriptConvergenceSignature,
} from '@ostral/shared/sessions/transcript/convergence-signature';
import { hydrateOstralTranscript } from '@ostral/shared/sessions/transcript/hydrate-transcript';
import { storedInsertions, weighCandidate } from './candidate-evidence';
import {
  EVIDENCE_LEVELS,
  type EvidenceLevel,
  type RecoveryPassOptions,
  type SdkBindingRecoveryResult,
  type SdkBindingRecoveryStats,
} from './recovery-result';

/** Each application row names the engine session it was written in and a row of that session's transcript. */
async function recoverSdkSessionBindingFromOstralInsertions(
  sidecar: OstralSidecar,
  candidates: readonly SdkTranscriptBinding[],
): Promise<{ binding?: SdkTranscriptBinding; stats: SdkBindingRecoveryStats }> {
  const insertions = storedInsertions(sidecar);
  const seenIds = new Set<string>();
  const matches: SdkTranscriptBinding[] = [];
  for (const { entry, anchor } of insertions) {
    // Each session id is tried once, so ten rows written in one session cost at most one read.
    if (typeof entry.session_id !== 'string' || seenIds.has(entry.session_id)) continue;
    // Marked before the candidate lookup, so the checked count includes ids that no candidate has.
    seenIds.add(entry.session_id);
    const candidate = candidates.find(({ sdkSessionId }) => sdkSessionId === entry.session_id);
    if (!candidate || !('uuid' in anchor)) continue;
    const rows = await readSdkTranscriptFromBinding(candidate);
    // A matching session id is not enough; the row that the insertion is anchored to must also be
    // in that transcript.
    if (rows.some((row) => row.uuid === anchor.uuid)) matches.push(candidate);
  }

  const stats: SdkBindingRecoveryStats = {
    ostralInsertionCount: insertions.length,
    ostralInsertionCheckedSessionCount: seenIds.size,
    ostralInsertionMatchCount: matches.length,
  };
  // Two matching sessions leave the question open. The reason set below goes into the stats only,
  // and the caller goes on to the signature.
  if (matches.length === 1) return { binding: matches[0], stats };
  if (insertions.length === 0) stats.ostralInsertionRejectReason = 'ostral_insertion_missing';
  else
    stats.ostralInsertionRejectReason = matches.length
      ? 'ostral_insertion_ambiguous'
      : 'ostral_insertion_no_match';
  return { stats };
}

async function recoverSdkSessionBindingFromTranscriptSignature(
  sidecar: OstralSidecar,
  expected: TranscriptConvergenceSignature,
  candidates: readonly SdkTranscriptBinding[],
  options: RecoveryPassOptions,
): Promise<SdkBindingRecoveryResult> {
  const evaluated: { binding: SdkTranscriptBinding; level?: EvidenceLevel; entryCount: number }[] = [];
  for (const binding of candidates) {
    const rows = await readSdkTranscriptFromBinding(binding);
    // Empty transcripts are not weighed; they appear only as the difference between candidates and
    // evaluated.
    if (rows.length === 0) continue;
    // The stored signature may count application rows that the engine never wrote, so they are put
    // back before comparing. In the tests a signature built from 3 rows, the last a notice,
    // matches a transcript of 2 this way.
    const actual = buildLocalSdkTranscriptConvergenceSignature(hydrateOstralTranscript(rows, sidecar));
    // The length counts empty transcripts too, so one filled transcript beside an empty one is not
    // an only candidate.
    const level = weighCandidate({ sidecar, rows, expected, actual }, options, candidates.length === 1);
    evaluated.push({ binding, level, entryCount: actual.entryCount });
  }

  const matchesAt = (level: EvidenceLevel | undefined) => evaluated.filter((it) => it.level === level);
  // Each evaluated candidate has one level or none, so the match counts and the no-match count add
  // up to candidateEvaluatedCount. The 0 in Math.max keeps the maximum from being -Infinity when
  // nothing was evaluated.
  const stats: SdkBindingRecoveryStats = {
    candidateEvaluatedCount: evaluated.length,
    candidateEmptyEntryCount: candidates.length - evaluated.length,
    candidateNoMatchCount: matchesAt(undefined).length,
    exactMatchCount: matchesAt('exact_signature').length,
    stableShapeMatchCount: matchesAt('durable_shape').length,
    metadataMatchCount: matchesAt('sidecar_metadata').length,
    staleMetadataMatchCount: matchesAt('stale_sidecar_metadata').length,
    previewSupersetMatchCount: matchesAt('preview_superset').length,
    ostralOnlyTailDriftMatchCount: matchesAt('ostral_only_tail_drift').length,
    maxActualEntryCount: Math.max(0, ...evaluated.map(({ entryCount }) => entryCount)),
  };
  for (const level of EVIDENCE_LEVELS) {
    // Two entries are enough to tell none, one and a tie apart. One exact match beats any number
    // of durable ones, while two exact matches end in exact_signature_ambiguous.
    const [match, rival] = matchesAt(level);
    // A tie is final: weaker evidence cannot settle what stronger evidence left open.
    if (rival) return { status: 'rejected', reason: `${level}_ambiguous`, stats };
    if (match) return { status: 'recovered', reason: level, binding: match.binding, stats };
  }
  return {
    status: 'rejected',
    reason: evaluated.length ? 'all_candidates_rejected' : 'candidate_import_empty',
    stats,
  };
}

/** Picks the session's transcript among those of one working folder. */
export async function recoverSdkSessionBindingFromCandidates(
  sidecar: OstralSidecar,
  candidates: readonly SdkTranscriptBinding[],
  options: RecoveryPassOptions,
): Promise<SdkBindingRecoveryResult> {
  const [first] = candidates;
  if (!first) return { status: 'rejected', reason: 'no_candidates' };
  // Accepted without being read, so this result carries no stats.
  if (candidates.length === 1 && options.trustUniqueCandidate) {
    return { status: 'recovered', reason: 'trusted_unique_candidate', binding: first };
  }
  const { binding, stats } = await recoverSdkSessionBindingFromOstralInsertions(sidecar, candidates);
  // Returns before the signature is looked at, so a sidecar without one can still be recovered by
  // its insertions.
  if (binding) return { status: 'recovered', reason: 'ostral_insertion_breadcrumb', binding, stats };

  const expected = sidecar.runtimeTranscriptSignature;
  // The signature of an empty transcript matches nothing, so a new session need not read its neighbours'.
  if (!expected?.entryCount) return { status: 'rejected', reason: 'runtime_signature_missing', stats };
  const result = await recoverSdkSessionBindingFromTranscriptSignature(
    sidecar,
    expected,
    candidates,
    options,
  );
  // The two sets of stats share no keys, so neither overwrites the other.
  return { ...result, stats: { ...stats, ...result.stats } };
}
