import type {
  LocalMcpApplyResult,
  LocalMcpPatchPreview,
  LocalMcpPatchRequest,
  LocalMcpReviewFingerprints,
} from '@ostral/core/local-mcp/change-review';
import { generateMcpServerKey } from '@ostral/core/local-mcp/server-key';
import { failure } from '@ostral/shared/local-mcp/failure';
import { takenServerKeys } from '../workspace';
import { parsePatchConfigInput } from './config-input';
import type { StarterRuntime } from './materialize-starter';
import { type Outcome, openTarget } from './open-target';
import {
  applyReviewedPatch,
  buildPatch,
  type CredentialWriter,
  type LocalMcpPreparedPatch,
  previewPatch,
} from './reviewed-patch';

async function prepare(
  request: LocalMcpPatchRequest,
  runtime: StarterRuntime,
): Promise<Outcome<LocalMcpPreparedPatch>> {
  const { operation } = request;
  if (operation === 'update')
    return failure(
      'invalid_config',
      'Editing existing MCP config in Settings is no longer supported. Remove and add the connection again.',
    );
  const opened = await openTarget(request);
  if (!opened.ok) return opened;
  if (operation === 'remove') return buildPatch(opened, { operation, key: request.key ?? '' });

  const givenKey = request.key?.trim() ?? '';
  const input = parsePatchConfigInput(request, opened.workspace, runtime);
  if (!input.ok) return input;
  const taken = takenServerKeys(opened.workspace);
  if (taken.includes(givenKey))
    return failure('conflict', `MCP server key "${givenKey}" already exists. Refresh and try again.`);
  return buildPatch(opened, {
    operation,
    key: givenKey || generateMcpServerKey(input.keyHint, taken),
    config: input.config,
  });
}

/** Writes nothing and stores nothing. */
export async function previewLocalMcpInstall(
  request: LocalMcpPatchRequest,
  runtime: StarterRuntime = {},
): Promise<Outcome<{ preview: LocalMcpPatchPreview }>> {
  const patch = await prepare(request, runtime);
  return patch.ok ? { ok: true, preview: previewPatch(patch, request.candidateTrust) } : patch;
}

/** Throws only when the file system or the credential store fails. */
export async function applyLocalMcpPatch(
  request: LocalMcpPatchRequest & LocalMcpReviewFingerprints,
  deps: CredentialWriter & StarterRuntime,
): Promise<Outcome<LocalMcpApplyResult>> {
  const patch = await prepare(request, deps);
  return patch.ok ? applyReviewedPatch(patch, request, deps) : patch;
}
