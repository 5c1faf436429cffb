/*
 * Describes a change to one server entry as it passes through review: the request, the preview
 * with its diff and risks, and the result once applied. The preview carries the fingerprints that
 * an approval returns, which ties what is applied to what was shown.
 */
import type { LocalMcpInspection, LocalMcpScope } from './inspection';
import type { LocalMcpScopedPathParams } from './server-records';

export type McpPatchOperation = 'add' | 'update' | 'remove';
export type McpCandidateTrust = 'manual' | 'curated' | 'protocol_verified' | 'community';

/**
 * Narrow on the kind before reading a detail: each kind has its own field, and the community
 * source has none.
 */
export type LocalMcpRiskFact =
  | { kind: 'local_command_execution' | 'package_launcher'; command: string }
  | { kind: 'broad_file_access'; value: string }
  | { kind: 'network_endpoint' | 'private_endpoint'; host: string }
  | { kind: 'secret_value'; location: string }
  | { kind: 'unverified_community_source' };

export interface LocalMcpCredentialReviewWarning {
  kind: 'credential_slot_migration' | 'credential_trust_boundary_changed';
  message: string;
  locations: string[];
}

export interface LocalMcpPatchRequest {
  workspaceId: string;
  targetScope: LocalMcpScope;
  operation: McpPatchOperation;
  /**
   * Optional in a request, whereas the preview and the result must both name a key.
   */
  key?: string;
  /** One server's configuration as JSON. */
  configText?: string;
  /**
   * A request cannot declare "community", although the full set of trust values includes it.
   */
  candidateTrust?: Exclude<McpCandidateTrust, 'community'>;
  starterId?: string;
}

/** An approval hands these back, and holds only while both still match. */
export interface LocalMcpReviewFingerprints {
  targetFingerprint: string;
  reviewFingerprint: string;
}

export interface LocalMcpPatchPreview extends LocalMcpReviewFingerprints {
  workspaceId: string;
  target: LocalMcpScopedPathParams;
  operation: McpPatchOperation;
  key: string;
  diff: string;
  hasChanges: boolean;
  /** False when only secrets differ. */
  hasVisibleChanges: boolean;
  riskFacts: LocalMcpRiskFact[];
  credentialReviewWarnings?: LocalMcpCredentialReviewWarning[];
  redactedConfig?: Record<string, unknown>;
}

export interface LocalMcpApplyResult {
  inspection: LocalMcpInspection;
  targetPath: string;
  operation: McpPatchOperation;
  key: string;
  backupPath?: string;
}
