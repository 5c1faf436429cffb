/*
 * Computes a change to an MCP config file, previews it and writes it if it still matches what was
 * reviewed. buildPatch moves secrets out of the entry into pending credentials, so previewPatch
 * renders and hashes references in their place. applyReviewedPatch takes a patch built afresh,
 * runs previewPatch on it and compares both fingerprints before it touches the file or the
 * credential store.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type {
  LocalMcpApplyResult,
  LocalMcpPatchPreview,
  LocalMcpReviewFingerprints,
  McpCandidateTrust,
  McpPatchOperation,
} from '@ostral/core/local-mcp/change-review';
import { findMcpServer, type McpConfigFile, type McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { validateMcpServerKey } from '@ostral/core/local-mcp/server-key';
import {
  deriveMcpConfigPatch,
  REDACTED_MCP_CONFIG_WRITE_ERROR_MESSAGE,
  withMcpServer,
} from '@ostral/shared/local-mcp/config/config-patch';
import { hashParts } from '@ostral/shared/local-mcp/config/fingerprint';
import { fingerprintTarget, writeTargetConfig } from '@ostral/shared/local-mcp/config/guarded-write';
import { formatJson } from '@ostral/shared/local-mcp/config/owner-files';
import {
  type PendingCustomMcpCredential,
  prepareCustomMcpConfigCredentials,
} from '@ostral/shared/local-mcp/credentials/prepare-credentials';
import { failure } from '@ostral/shared/local-mcp/failure';
import { credentialReviewWarnings } from '@ostral/shared/local-mcp/review/credential-warnings';
import { renderJsonDiff } from '@ostral/shared/local-mcp/review/json-diff';
import { classifyMcpRisks } from '@ostral/shared/local-mcp/review/risk-facts';
import { findOAuthSlotConflict } from '@ostral/shared/local-mcp/secrets/credential-slots';
import { redactMcpConfig } from '@ostral/shared/local-mcp/secrets/redact-config';
import { mainLog } from '@ostral/shared/logging/logger';
import type { LocalMcpCredentialService } from '../credentials/credential-service';
import { appliedResult, credentialTargetOf, type OpenTarget, type Outcome } from './open-target';
import { scrubEntrySecrets } from './scrub-secrets';

export interface CredentialWriter {
  credentialService: Pick<
    LocalMcpCredentialService,
    'storePendingCredentials' | 'deleteCredentialsForTarget'
  >;
}

interface Change {
  operation: McpPatchOperation;
  key: string;
  /**
   * Input only: buildPatch reads the entry back from the derived file and does not use this value
   * afterwards.
   */
  config?: McpServerConfig;
}

/** A change computed in full. Its entry and `next` hold references in place of the pending `credentials`. */
export interface LocalMcpPreparedPatch extends OpenTarget, Change {
  next: McpConfigFile;
  credentials: PendingCustomMcpCredential[];
}

export function buildPatch(opened: OpenTarget, change: Change): Outcome<LocalMcpPreparedPatch> {
  const { operation, key } = change;
  // Only an added key is checked, so an entry whose existing key would fail the check can still be
  // changed or removed.
  const validation = operation === 'add' && validateMcpServerKey(key);
  if (validation && !validation.ok) return failure('invalid_key', validation.error);
  try {
    const { after } = deriveMcpConfigPatch({ parsed: opened.read.parsed, ...change });
    const entry = findMcpServer(after, key);
    // Without an entry under the key, as after a removal, there are no secrets to split off.
    // `config` stays absent, which leaves the preview without risk facts and redacted config.
    if (!entry) return { ok: true, ...opened, operation, key, next: after, credentials: [] };
    const conflict = findOAuthSlotConflict(entry);
    if (conflict) return failure('invalid_config', conflict);
    const { config, credentials } = prepareCustomMcpConfigCredentials({
      ...credentialTargetOf(opened, key),
      config: entry,
    });
    // The entry goes back into the file with its references. Passing on `after` as it was would
    // carry the plain secrets into the diff and the file.
    return {
      ok: true,
      ...opened,
      operation,
      key,
      config,
      credentials,
      next: withMcpServer(after, key, config),
    };
  } catch (error) {
    // Errors are told apart by their text: the shared constant gives 'invalid_config', and
    // whatever else is thrown in the block gives 'conflict'.
    const message = toErrorMessage(error);
    return failure(
      message === REDACTED_MCP_CONFIG_WRITE_ERROR_MESSAGE ? 'invalid_config' : 'conflict',
      message,
    );
  }
}

/** Everything the user is shown, with a fingerprint over it. No secret takes part in that fingerprint. */
export function previewPatch(
  patch: LocalMcpPreparedPatch,
  candidateTrust?: McpCandidateTrust,
): LocalMcpPatchPreview {
  const { workspace, target, read, operation, key, config, next, credentials } = patch;
  const rendered = renderJsonDiff(target.path, read.parsed.raw, next.raw);
  const warnings = credentialReviewWarnings({
    before: findMcpServer(read.parsed, key),
    after: config,
    migratingLocations: credentials.map(({ location }) => location),
  });
  const targetFingerprint = fingerprintTarget(read);
  // The order of the parts and the version tag must stay as they are, or fingerprints of earlier
  // previews no longer match. The two flags become digits: a change that exists but is not visible
  // gives `10`.
  const reviewFingerprint = hashParts(
    'local-mcp-review-v1',
    target.scope,
    target.path,
    target.workspaceId ?? '',
    targetFingerprint,
    operation,
    key,
    formatJson(next.raw),
    rendered.diff,
    `${Number(rendered.hasChanges)}${Number(rendered.hasVisibleChanges)}`,
    formatJson(warnings),
  );
  // `candidateTrust` affects only `riskFacts`, which are not hashed. applyReviewedPatch can
  // therefore leave it out and still get the same fingerprint.
  return {
    workspaceId: workspace.id,
    target,
    targetFingerprint,
    reviewFingerprint,
    operation,
    key,
    ...rendered,
    riskFacts: config ? classifyMcpRisks(config, candidateTrust) : [],
    ...(warnings.length > 0 && { credentialReviewWarnings: warnings }),
    ...(config && { redactedConfig: redactMcpConfig(config) }),
  };
}

/** Writes a change that was computed again from the current file, if it is still the one that was reviewed. */
export async function applyReviewedPatch(
  patch: LocalMcpPreparedPatch,
  reviewed: LocalMcpReviewFingerprints,
  { credentialService }: CredentialWriter,
): Promise<Outcome<LocalMcpApplyResult>> {
  const current = previewPatch(patch);
  // This fingerprint is also part of the review fingerprint, so a changed file fails both checks.
  // Testing it first gives the more exact message.
  if (current.targetFingerprint !== reviewed.targetFingerprint)
    return failure(
      'conflict',
      'MCP config file changed while you were reviewing it. Refresh and review again.',
    );
  if (current.reviewFingerprint !== reviewed.reviewFingerprint)
    return failure(
      'conflict',
      'MCP config change does not match the reviewed diff. Refresh and review again.',
    );

  const { operation, key, credentials } = patch;
  const target = credentialTargetOf(patch, key);
  const deleteCredentials = () => credentialService.deleteCredentialsForTarget(target);
  const written = await writeTargetConfig(patch.read, patch.next, {
    // Deletion has to come before storing. Both work on the same target, and the reverse order
    // would remove the new secrets.
    async beforeWrite() {
      // An earlier server of this key may have left some behind.
      if (operation === 'add') await deleteCredentials();
      await credentialService.storePendingCredentials(credentials);
    },
    scrub: operation === 'add' ? undefined : scrubEntrySecrets(target),
  });
  // Nothing is deleted after a failed write, because the entry may still be in the file and refer
  // to its credentials.
  if (!written.ok) return written;
  // The write has succeeded by now, so a failed deletion is logged and the removal still counts as
  // applied.
  if (operation === 'remove')
    await deleteCredentials().catch((error: unknown) =>
      mainLog.warn(`[mcp-config] Could not delete the credentials of ${key}:`, error),
    );
  return appliedResult(patch, operation, key, written);
}
