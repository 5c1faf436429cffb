/*
 * Turns the outcome of one recovery pass into one telemetry span with flat attributes. The
 * recorder checks the opt-out, builds the attributes from the event, then starts, marks and ends
 * the span in one chain. The attributes carry ids, counts, kinds and reasons, but neither the
 * preview nor any message text.
 */
import { type Attributes, SpanStatusCode } from '@opentelemetry/api';
import type { OstralSidecar } from '@ostral/shared/sessions/sidecar';
import { telemetryOptedOut } from '@ostral/shared/telemetry/opt-out';
import { getTracer } from '@ostral/shared/telemetry/tracer';
import type { SdkBindingRecoveryResult } from './recovery-result';

export interface RecoveryEvent {
  sidecar: OstralSidecar;
  /**
   * The value 'sidecar' marks a rejection made before any folder was searched; the other two name
   * the folder whose transcripts were candidates.
   */
  scope: 'sidecar' | 'saved_sdk_cwd' | 'current_session_dir';
  result: SdkBindingRecoveryResult;
  candidateCount: number;
  /**
   * Absent for the 'sidecar' scope, where there is no saved folder to compare.
   */
  savedCwdSameAsSessionDir?: boolean;
}

function buildRecoveryTelemetry(event: RecoveryEvent): Attributes {
  const { sidecar, result } = event;
  // Passes that end early have no stats; the empty default leaves their counts undefined instead
  // of failing on the reads below.
  const { stats = {} } = result;
  const signature = sidecar.runtimeTranscriptSignature;
  // recovery.method is set only when a binding was found, while recovery.reason is filled for
  // rejections too. The expected count falls back to the sidecar's messageCount only when the
  // signature gives none: a signature count of 0 stays 0, because ?? passes over null and
  // undefined alone.
  return {
    'session.id': sidecar.sessionId,
    'sdk.session_id': result.binding?.sdkSessionId,
    'recovery.session_id': sidecar.sessionId,
    'recovery.scope': event.scope,
    'recovery.outcome': result.status,
    'recovery.reason': result.reason,
    'recovery.method': result.binding && result.reason,
    'recovery.has_runtime_signature': Boolean(signature),
    'recovery.has_ostral_transcript_insertions': Boolean(sidecar.ostralTranscriptInsertions?.length),
    'recovery.expected_has_last_entry_uuid': Boolean(signature?.lastEntryUuid),
    'recovery.expected_last_entry_kind': signature?.lastEntryKind,
    'recovery.expected_entry_count': signature?.entryCount ?? sidecar.messageCount,
    'recovery.saved_cwd_same_as_session_dir': event.savedCwdSameAsSessionDir,
    'recovery.candidate_count': event.candidateCount,
    'recovery.ostral_insertion_reject_reason': stats.ostralInsertionRejectReason,
    'recovery.ostral_insertion_count': stats.ostralInsertionCount,
    'recovery.ostral_insertion_checked_session_count': stats.ostralInsertionCheckedSessionCount,
    'recovery.ostral_insertion_match_count': stats.ostralInsertionMatchCount,
    'recovery.candidate_evaluated_count': stats.candidateEvaluatedCount,
    'recovery.candidate_empty_entry_count': stats.candidateEmptyEntryCount,
    'recovery.candidate_no_match_count': stats.candidateNoMatchCount,
    'recovery.exact_match_count': stats.exactMatchCount,
    'recovery.stable_shape_match_count': stats.stableShapeMatchCount,
    'recovery.metadata_match_count': stats.metadataMatchCount,
    'recovery.stale_metadata_match_count': stats.staleMetadataMatchCount,
    'recovery.preview_superset_match_count': stats.previewSupersetMatchCount,
    'recovery.ostral_only_tail_drift_match_count': stats.ostralOnlyTailDriftMatchCount,
    'recovery.max_actual_entry_count': stats.maxActualEntryCount,
  };
}

export function recordSdkTranscriptRecoveryTelemetry(event: RecoveryEvent): void {
  if (telemetryOptedOut()) return;
  // The status is OK even for a rejected pass, so failures must be sought in recovery.outcome. The
  // span starts after the pass has finished, so its duration does not measure the recovery.
  getTracer()
    .startSpan('session.sdk_transcript_recovery', { attributes: buildRecoveryTelemetry(event) })
    .setStatus({ code: SpanStatusCode.OK })
    .end();
}
