import type {
  LocalMcpApplyResult,
  LocalMcpPatchPreview,
  LocalMcpReviewFingerprints,
} from '@ostral/core/local-mcp/change-review';
import { failure } from '@ostral/shared/local-mcp/failure';
import { type EntryRequest, type Outcome, openEntry } from './open-target';
import {
  applyReviewedPatch,
  buildPatch,
  type CredentialWriter,
  type LocalMcpPreparedPatch,
  previewPatch,
} from './reviewed-patch';

/** Writing an entry back as it is moves its secrets into the store. */
async function buildCredentialMigrationPatch(request: EntryRequest): Promise<Outcome<LocalMcpPreparedPatch>> {
  const opened = await openEntry(request);
  if (!opened.ok) return opened;
  const patch = buildPatch(opened, { operation: 'update', key: request.key, config: opened.entry });
  if (patch.ok && patch.credentials.length === 0)
    return failure('conflict', 'This MCP has no plaintext credentials to migrate.');
  return patch;
}

export async function previewLocalMcpCredentialMigration(
  request: EntryRequest,
): Promise<Outcome<{ preview: LocalMcpPatchPreview }>> {
  const patch = await buildCredentialMigrationPatch(request);
  return patch.ok ? { ok: true, preview: previewPatch(patch) } : patch;
}

export async function applyLocalMcpCredentialMigration(
  request: EntryRequest & LocalMcpReviewFingerprints,
  deps: CredentialWriter,
): Promise<Outcome<LocalMcpApplyResult>> {
  const patch = await buildCredentialMigrationPatch(request);
  return patch.ok ? applyReviewedPatch(patch, request, deps) : patch;
}
