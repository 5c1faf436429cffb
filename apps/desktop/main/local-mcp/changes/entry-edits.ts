import type { LocalMcpApplyResult } from '@ostral/core/local-mcp/change-review';
import { type McpServerConfig, withLocalMcpEditToolsDisabled } from '@ostral/core/local-mcp/mcp-config';
import { withMcpServer } from '@ostral/shared/local-mcp/config/config-patch';
import { fingerprintLocalMcpRuntimeConfig } from '@ostral/shared/local-mcp/config/fingerprint';
import { writeTargetConfig } from '@ostral/shared/local-mcp/config/guarded-write';
import { isAuthorizationSlot, schemeOf } from '@ostral/shared/local-mcp/credentials/credential-record';
import { prepareCustomMcpCredentialForSlot } from '@ostral/shared/local-mcp/credentials/prepare-credentials';
import { failure } from '@ostral/shared/local-mcp/failure';
import { findOAuthSlotConflict, slotLocations } from '@ostral/shared/local-mcp/secrets/credential-slots';
import {
  listCredentialValues,
  mapCredentialValues,
} from '@ostral/shared/local-mcp/secrets/credential-values';
import {
  findPlaceholderSecretReferences,
  keepsTextAroundPlaceholders,
  listPlaceholders,
} from '@ostral/shared/local-mcp/secrets/placeholders';
import type { LocalMcpCredentialService } from '../credentials/credential-service';
import type { ResolveConfigInput } from '../credentials/resolve-config';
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

interface CredentialEditor extends CredentialWriter {
  credentialService: CredentialWriter['credentialService'] & Pick<LocalMcpCredentialService, 'resolveConfig'>;
}

/** A token is seldom typed with its scheme, so it gets that of the Authorization header that it replaces. */
async function withUsualScheme(
  token: string,
  server: ResolveConfigInput,
  { credentialService }: CredentialEditor,
): Promise<string> {
  if (schemeOf(token)) return token;
  const resolved = await credentialService.resolveConfig(server);
  const values = resolved.ok ? listCredentialValues(resolved.config) : [];
  const earlier = values.find(({ location }) => isAuthorizationSlot(location))?.value;
  const scheme = earlier && schemeOf(earlier);
  // Some servers take a bare key. One that somebody wrote into the file may just lack its "Bearer".
  const isBare =
    earlier && !scheme && slotLocations(server.config, 'credential_ref').some(isAuthorizationSlot);
  return isBare ? token : `${scheme || 'Bearer'} ${token}`;
}

/** Asked for a missing variable, people type just that. It would take the place of the text around it too. */
function findLostText(entry: McpServerConfig, slot: string, value: string): string | undefined {
  const isHere = ({ location }: { location: string }) => location === slot;
  const current = listCredentialValues(entry).find(isHere)?.value ?? '';
  // Another scheme may be typed.
  const template = isAuthorizationSlot(slot) ? current.replace(/^[\w-]+\s+/, '') : current;
  if (!findPlaceholderSecretReferences(entry).some(isHere) || keepsTextAroundPlaceholders(value, template))
    return undefined;
  const names = listPlaceholders(entry)
    .filter(isHere)
    .map(({ envName }) => `\${${envName}}`);
  return `Enter the whole value of ${slot} as it stands in mcp.json, with ${names.join(' and ')} filled in.`;
}

/** Stores what the user typed for one slot, and puts its reference in the entry. */
export async function storeLocalMcpCredential(
  request: GuardedEntryRequest & { slot: string; value: string },
  deps: CredentialEditor,
): Promise<Outcome<LocalMcpApplyResult>> {
  const opened = await openUnchangedEntry(request);
  if (!opened.ok) return opened;
  const { key, slot } = request;
  const { entry, read } = opened;
  const conflict = findOAuthSlotConflict(entry);
  if (conflict) return failure('invalid_config', conflict);
  if (!slotLocations(entry).includes(slot))
    return failure('invalid_config', 'Credential slot is not present in this MCP config.');

  const target = credentialTargetOf(opened, key);
  const value = isAuthorizationSlot(slot)
    ? await withUsualScheme(request.value, { ...target, config: entry }, deps)
    : request.value;
  const lostText = findLostText(entry, slot, value);
  if (lostText) return failure('invalid_config', lostText);
  const pending = prepareCustomMcpCredentialForSlot({ ...target, slot, value });
  const withReference = mapCredentialValues(entry, (location, current) =>
    location === slot ? pending.reference : current,
  );
  const written = await writeTargetConfig(read, withMcpServer(read.parsed, key, withReference), {
    beforeWrite: () => deps.credentialService.storePendingCredentials([pending]),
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
