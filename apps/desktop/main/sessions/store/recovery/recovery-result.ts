/*
 * Defines the terms shared by the recovery passes, their callers and the telemetry: evidence
 * levels, counts, outcomes and options. The list of levels is also used at run time, where a pass
 * walks it from the front, so its order decides which evidence wins. The level type and the
 * ambiguous rejection reasons are derived from it and follow when it changes.
 */
import type { SdkTranscriptBinding } from '@ostral/shared/sessions/engine/sdk-session-store';

/** The kinds of evidence that tie a transcript to a session's signature, strongest first. */
export const EVIDENCE_LEVELS = [
  'exact_signature',
  'durable_shape',
  'sidecar_metadata',
  'stale_sidecar_metadata',
  'preview_superset',
  'ostral_only_tail_drift',
] as const;

export type EvidenceLevel = (typeof EVIDENCE_LEVELS)[number];

/**
 * Fields are optional because a pass can end before the step that fills them.
 */
export interface SdkBindingRecoveryStats {
  ostralInsertionCount?: number;
  ostralInsertionCheckedSessionCount?: number;
  ostralInsertionMatchCount?: number;
  ostralInsertionRejectReason?:
    | 'ostral_insertion_missing'
    | 'ostral_insertion_no_match'
    | 'ostral_insertion_ambiguous';
  candidateEvaluatedCount?: number;
  candidateEmptyEntryCount?: number;
  candidateNoMatchCount?: number;
  exactMatchCount?: number;
  stableShapeMatchCount?: number;
  metadataMatchCount?: number;
  staleMetadataMatchCount?: number;
  previewSupersetMatchCount?: number;
  ostralOnlyTailDriftMatchCount?: number;
  maxActualEntryCount?: number;
}

type RecoveryMethod = 'trusted_unique_candidate' | 'ostral_insertion_breadcrumb' | EvidenceLevel;

type RejectionReason =
  | 'sidecar_missing_sdk_cwd'
  | 'no_candidates'
  | 'runtime_signature_missing'
  | `${EvidenceLevel}_ambiguous`
  | 'candidate_import_empty'
  | 'all_candidates_rejected';

/**
 * The optional undefined binding on a rejection lets callers read result.binding without first
 * checking the status.
 */
export type SdkBindingRecoveryResult = { stats?: SdkBindingRecoveryStats } & (
  | { status: 'recovered'; reason: RecoveryMethod; binding: SdkTranscriptBinding }
  | { status: 'rejected'; reason: RejectionReason; binding?: undefined }
);

/**
 * An option left out counts as off.
 */
export interface RecoveryPassOptions {
  trustUniqueCandidate?: boolean;
  allowStaleSignatureMetadataFallback?: boolean;
  allowUniquePreviewSupersetFallback?: boolean;
  allowOstralOnlyTailDriftFallback?: boolean;
}
