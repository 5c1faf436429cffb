/*
 * Turns a change the user picked into the requests that preview and apply it. A previewable draft
 * goes through previewDraft first, and the answer is then passed to applyDraft along with the same
 * draft. Starters, hosted servers and removals share one patch shape, while migrations and GitHub
 * installs have requests of their own. No state is kept here, so the caller must keep each draft
 * with its own preview.
 */
import type { LocalMcpStarterCandidate, McpHostedUrlCandidate } from '@ostral/core/local-mcp/candidates';
import type { LocalMcpPatchPreview } from '@ostral/core/local-mcp/change-review';
import type { TrustedGithubInstallReview } from '@ostral/core/local-mcp/github-install';
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import { rpc } from '../../bridge-client/requests';

/**
 * The kinds that fit the shared patch request; a kind added here needs a case in patchOf.
 */
type PatchDraft =
  | { kind: 'starter'; starter: LocalMcpStarterCandidate }
  | { kind: 'hosted'; candidate: McpHostedUrlCandidate }
  | { kind: 'removal'; server: LocalMcpServerEntry };

/** A change whose preview can be asked for again. */
export type PreviewableDraft = PatchDraft | { kind: 'migration'; server: LocalMcpServerEntry };

/** What the user asked for. A GitHub install arrives with its review. */
export type LocalMcpChangeDraft = PreviewableDraft | { kind: 'github'; review: TrustedGithubInstallReview };

/** The preview and the approval must describe the change alike, or the review's fingerprint will not match. */
function patchOf(draft: PatchDraft) {
  // Additions go to the workspace config; a removal takes its scope from the server it removes.
  const add = { targetScope: 'workspace', operation: 'add' } as const;
  switch (draft.kind) {
    case 'starter':
      return { ...add, candidateTrust: 'curated', starterId: draft.starter.id } as const;
    case 'hosted': {
      const { configText, trustLabels } = draft.candidate;
      // Without the 'protocol_verified' label, a candidate is sent as 'manual', whatever other
      // labels it has.
      const candidateTrust = trustLabels.includes('protocol_verified') ? 'protocol_verified' : 'manual';
      return { ...add, configText, candidateTrust } as const;
    }
    case 'removal': {
      const { scope, key } = draft.server;
      return { targetScope: scope, operation: 'remove', key, candidateTrust: 'manual' } as const;
    }
  }
}

export function previewDraft(workspaceId: string, draft: PreviewableDraft): Promise<LocalMcpPatchPreview> {
  // Past this line the draft can only be a migration, which names an existing server and carries
  // no patch.
  if (draft.kind !== 'migration') return rpc('localMcp.previewInstall', { workspaceId, ...patchOf(draft) });
  const { scope, key } = draft.server;
  return rpc('localMcp.previewCredentialMigration', { workspaceId, targetScope: scope, key });
}

/** Approves exactly what the preview showed. Answers the sentence of success, and throws that of a failure. */
export async function applyDraft(
  draft: LocalMcpChangeDraft,
  { workspaceId, target, key, targetFingerprint, reviewFingerprint }: LocalMcpPatchPreview,
  inputs: Record<string, string>,
): Promise<string> {
  // Scope and fingerprints are taken from the preview and not worked out again, which ties the
  // approval to what the user saw.
  const approval = { workspaceId, targetScope: target.scope, targetFingerprint, reviewFingerprint };
  if (draft.kind === 'github') {
    const { installId } = draft.review;
    // The typed inputs are sent for this kind alone; the other kinds ignore them.
    const result = await rpc('localMcp.applyTrustedGithubInstall', { ...approval, installId, inputs });
    // Any state but 'enabled' is thrown, even though the request itself succeeded. Without a
    // message the state becomes the text, with underscores as spaces: 'a_b' gives "Install a b".
    if (result.state === 'enabled') return 'Connection added';
    throw new Error(result.message || `Install ${result.state.replaceAll('_', ' ')}`);
  }
  if (draft.kind === 'migration') {
    await rpc('localMcp.applyCredentialMigration', { ...approval, key });
    return 'Connection credentials migrated';
  }
  // A removal leaves no connection to verify, so the check is asked for on additions only.
  const isAdd = draft.kind !== 'removal';
  // The order of the spreads matters: the approval's targetScope and the preview's key override
  // those of the patch. An addition has no key in its patch, so the preview's key is what names
  // it.
  const { status } = await rpc('localMcp.applyPatch', {
    ...patchOf(draft),
    ...approval,
    key,
    verifyConnection: isAdd,
  });
  if (!isAdd) return 'Connection removed';
  // A server that still needs sign-in has been added, so this is a success with a hint. If no
  // status came back, the plain sentence is used.
  return status?.status === 'needs_auth'
    ? 'Connection added. Connect account to finish setup.'
    : 'Connection added';
}
