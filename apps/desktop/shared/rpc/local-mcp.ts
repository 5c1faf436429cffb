/*
 * Types the requests through which a page inspects, changes and connects local MCP servers. The
 * methods form three groups, for configuration, credentials and connections, which `LocalMcpRpc`
 * joins into one. Installing a patch and migrating a credential each come as a preview and an
 * apply call with the same base parameters, and the apply call also takes the review fingerprints.
 */
import type { CallbackPortRotation } from '@ostral/core/account/callback-ports';
import type { LocalMcpStarterCandidate, McpHostedUrlCandidate } from '@ostral/core/local-mcp/candidates';
import type {
  LocalMcpApplyResult,
  LocalMcpPatchPreview,
  LocalMcpPatchRequest,
  LocalMcpReviewFingerprints,
} from '@ostral/core/local-mcp/change-review';
import type {
  TrustedGithubApproval,
  TrustedGithubInstallResult,
  TrustedGithubInstallReview,
  TrustedGithubReviewRequest,
} from '@ostral/core/local-mcp/github-install';
import type { LocalMcpConfigInspection, LocalMcpScope } from '@ostral/core/local-mcp/inspection';
import type {
  LocalMcpCredentialHelpParams,
  LocalMcpReconnectServerParams,
  LocalMcpServerStatus,
} from '@ostral/core/local-mcp/server-records';

/**
 * The intersection narrows `operation` to these two values, even if the request type admits
 * others.
 */
type PatchParams = LocalMcpPatchRequest & { operation: 'add' | 'remove' };
/**
 * Names the entry that a call changes. Its scope is called `targetScope`, so it cannot stand in
 * for `ServerParams`, which has `scope`.
 */
type EntryParams = { workspaceId: string; targetScope: LocalMcpScope; key: string };
type ServerParams = { workspaceId: string; scope: LocalMcpScope; key: string };

/** `status` is what the check found, when the caller asked for one. */
type VerifiedResult = LocalMcpApplyResult & { status?: LocalMcpServerStatus };

export interface LocalMcpConfigRpc {
  'localMcp.listConfigured': { params: { workspaceId: string }; result: LocalMcpConfigInspection };
  'localMcp.listStarterCandidates': { params: undefined; result: LocalMcpStarterCandidate[] };
  'localMcp.resolveHostedUrlCandidate': {
    params: { workspaceId: string; url: string; transport?: 'auto' | 'http' | 'sse' };
    result: McpHostedUrlCandidate;
  };
  'localMcp.previewInstall': { params: PatchParams; result: LocalMcpPatchPreview };
  /** A failed verification is a failure, but the server stays in the file. */
  'localMcp.applyPatch': {
    params: PatchParams & LocalMcpReviewFingerprints & { verifyConnection?: boolean };
    result: VerifiedResult;
  };
  'localMcp.previewTrustedGithubInstall': {
    params: TrustedGithubReviewRequest;
    result: TrustedGithubInstallReview;
  };
  /** Succeeds in every state. Only "enabled" is an added connection. */
  'localMcp.applyTrustedGithubInstall': { params: TrustedGithubApproval; result: TrustedGithubInstallResult };
  'localMcp.setEditToolsDisabled': {
    /**
     * Carries a single `configFingerprint` of its own, as no preview call for this change is
     * declared here.
     */
    params: EntryParams & { configFingerprint: string; disabled: boolean };
    result: LocalMcpApplyResult;
  };
}

export interface LocalMcpCredentialRpc {
  'localMcp.previewCredentialMigration': { params: EntryParams; result: LocalMcpPatchPreview };
  'localMcp.applyCredentialMigration': {
    params: EntryParams & LocalMcpReviewFingerprints;
    result: LocalMcpApplyResult;
  };
  /** A failed verification is a failure, but the credential stays stored. */
  'localMcp.storeCredential': {
    /**
     * `verifyConnection` is optional, and so is the `status` in the result: a caller that leaves
     * the check out must not count on one.
     */
    params: EntryParams & {
      slot: string;
      value: string;
      configFingerprint: string;
      verifyConnection?: boolean;
    };
    result: VerifiedResult;
  };
}

export interface LocalMcpConnectionRpc {
  'localMcp.checkServer': { params: ServerParams & { force?: boolean }; result: LocalMcpServerStatus };
  /** Opens the browser. The sign-in ends later, with an invalidation. */
  'localMcp.startOAuth': {
    params: ServerParams;
    /**
     * The type does not tie `authUrl` to `status`, so a caller has to check that the address is
     * there even after `authorization_url`.
     */
    result: {
      status: 'already_authorized' | 'authorization_url';
      /**
       * The server is named `serverKey` here but `key` in the parameters, so this object needs
       * mapping before it can go into another call.
       */
      target: { workspaceId: string; scope: LocalMcpScope; serverKey: string };
      authUrl?: string;
      serverStatus?: LocalMcpServerStatus;
    };
  };
  'localMcp.rotateOAuthCallbackPort': { params: undefined; result: CallbackPortRotation };
  'localMcp.reconnectServer': { params: LocalMcpReconnectServerParams; result: { sessionId: string } };
  'localMcp.helpWithCredential': { params: LocalMcpCredentialHelpParams; result: { sessionId: string } };
}

export type LocalMcpRpc = LocalMcpConfigRpc & LocalMcpCredentialRpc & LocalMcpConnectionRpc;
