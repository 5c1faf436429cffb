import type { LocalMcpPatchPreview, LocalMcpReviewFingerprints } from './change-review';
import type { LocalMcpInspection, LocalMcpScope } from './inspection';
import type { TrustedGithubInstallPlan, TrustedGithubRepo } from './install-plan';
import type { LocalMcpServerStatus } from './server-records';

export type TrustedGithubFailureState = 'needs_auth' | 'needs_config' | 'unhealthy' | 'failed';

export type TrustedGithubInstallState =
  'needs_approval' | 'installing' | 'repairing' | 'enabled' | TrustedGithubFailureState;

export interface TrustedGithubReviewRequest {
  workspaceId: string;
  targetScope: LocalMcpScope;
  /** "owner/repo", or the repository's web address. */
  repo: string;
  /** Progress is pushed only to a request that has one, and carries it. */
  plannerStreamToken?: string;
}

export interface TrustedGithubInstallReview extends LocalMcpPatchPreview {
  sourceKind: 'trusted_github';
  installId: string;
  state: 'needs_approval';
  plan: TrustedGithubInstallPlan;
  notices: string[];
}

export interface TrustedGithubApproval extends LocalMcpReviewFingerprints {
  workspaceId: string;
  targetScope: LocalMcpScope;
  installId: string;
  /** What the user typed, by the id of the required input. May be secret. */
  inputs: Record<string, string>;
}

export type TrustedGithubInstallResult = { installId: string } & (
  | { state: TrustedGithubFailureState; message: string }
  | { state: 'enabled'; inspection: LocalMcpInspection; status: LocalMcpServerStatus }
);

export interface TrustedGithubPlannerEvent {
  kind: 'status' | 'prompt' | 'retry' | 'text_delta' | 'tool_use' | 'assistant_text' | 'result';
  attempt?: { index: number; model: string; effort: string };
  text?: string;
  prompt?: string;
  toolName?: string;
}

export interface TrustedGithubPlannerStreamEvent extends TrustedGithubPlannerEvent {
  token: string;
  workspaceId: string;
  createdAt: number;
  /** Present once the repository is pinned. */
  repo?: Pick<TrustedGithubRepo, 'fullName' | 'commitSha'>;
}
