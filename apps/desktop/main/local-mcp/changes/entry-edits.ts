import type { LocalMcpApplyResult } from '@ostral/core/local-mcp/change-review';
import { withLocalMcpEditToolsDisabled } from '@ostral/core/local-mcp/mcp-config';
import { withMcpServer } from '@ostral/shared/local-mcp/config/config-patch';
import { fingerprintLocalMcpRuntimeConfig } from '@ostral/shared/local-mcp/config/fingerprint';
import { writeTargetConfig } from '@ostral/shared/local-mcp/config/guarded-write';
import { prepareCustomMcpCredentialForSlot } from '@ostral/shared/local-mcp/credentials/prepare-credentials';
import { failure } from '@ostral/shared/local-mcp/failure';
import { findOAuthSlotConflict, slotLocations } from '@ostral/shared/local-mcp/secrets/credential-slots';
import { mapCredentialValues } from '@ostral/shared/local-mcp/secrets/credential-values';
import { appliedResult, credentialTargetOf, type EntryRequest, type Outcome, openEntry } from './open-target';
import type { CredentialWriter } from './reviewed-patch';
import { scrubEntrySecrets } from './scrub-secrets';

/** These edits have no review. The fingerprint says which configuration the user was looking at. */
type GuardedEntryRequest = EntryRequest & { configFingerprint: string };

async function openUnchangedEntry(request: GuardedEntryRequest): ReturnType<typeof openEntry> {
  const opened = await openEntry(request);
  return opened.ok && fingerprintLocalMcpRuntimeConfig(opened.entry) !== request.configFingerprint
    ? failure('conflict', 'MCP server config changed. Refresh and try again.')
    : opened;
}

/** Stores what the user typed for one slot, and puts its reference in the entry. */
export async function storeLocalMcpCredential(
  request: GuardedEntryRequest & { slot: string; value: string },
  { credentialService }: CredentialWriter,
): Promise<Outcome<LocalMcpApplyResult>> {
  const opened = await openUnchangedEntry(request);
  if (!opened.ok) return opened;
  const { key, slot, value } = request;
  const { entry, read } = opened;
  const conflict = findOAuthSlotConflict(entry);
  if (conflict) return failure('invalid_config', conflict);
  if (!slotLocations(entry).includes(slot))
    return failure('invalid_config', 'Credential slot is not present in this MCP config.');

  const target = credentialTargetOf(opened, key);
  const pending = prepareCustomMcpCredentialForSlot({ ...target, slot, value });
  const withReference = mapCredentialValues(entry, (location, current) =>
    location === slot ? pending.reference : current,
  );
  const written = await writeTargetConfig(read, withMcpServer(read.parsed, key, withReference), {
    beforeWrite: () => credentialService.storePendingCredentials([pending]),
    scrub: scrubEntrySecrets(target, slot),
  });
  return written.ok ? appliedResult(opened, 'update', key, written) : written;
}

export async function setLocalMcpEditToolsDisabled(
  request: GuardedEntryRequest & { disabled: boolean },
): Promise<Outcome<LocalMcpApplyResult>> {
  const opened = await openUnchangedEntry(request);
  if (!opened.ok) return opened;
  const { key, disabled } = request;
  const { entry, read } = opened;
  const written = await writeTargetConfig(
    read,
    withMcpServer(read.parsed, key, withLocalMcpEditToolsDisabled(entry, disabled)),
  );
  return written.ok ? appliedResult(opened, 'update', key, written) : written;
}
