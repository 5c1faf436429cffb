/*
 * Turns a stored server entry into one that can be used, or into a failure that says which slot is
 * at fault. resolveConfig first checks for conflicts and a readable store, then looks up each
 * reference, and only then fills in values. A remote server without credential slots of its own
 * may get an OAuth token, refreshed first if it has expired. User info in the URL is turned into a
 * header last, so an Authorization header set before it wins. The version parts gathered on the
 * way are combined into one credential version.
 */
import { percentDecode } from '@ostral/core/links/percent-decode';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { sdkMcpConfigFromLocalMcpConfig } from '@ostral/shared/local-mcp/config/fingerprint';
import {
  type CredentialLookup,
  combineCredentialVersions,
  credentialVersionPart,
  headerValueForCredential,
} from '@ostral/shared/local-mcp/credentials/credential-record';
import {
  type CustomMcpTarget,
  OAUTH_SLOT,
  parseCustomMcpCredentialReference,
  targetScopeId,
} from '@ostral/shared/local-mcp/credentials/credential-reference';
import {
  isExpiredCredential,
  isExpiredWithoutRefresh,
} from '@ostral/shared/local-mcp/credentials/oauth-tokens';
import { failure } from '@ostral/shared/local-mcp/failure';
import {
  findOAuthSlotConflict,
  hasAuthorizationHeader,
  mcpServerRequiresOAuth,
  slotLocations,
} from '@ostral/shared/local-mcp/secrets/credential-slots';
import {
  listCredentialValues,
  mapCredentialValues,
} from '@ostral/shared/local-mcp/secrets/credential-values';
import { expandCommandLine, expandPlaceholders } from '@ostral/shared/local-mcp/secrets/placeholders';
import { isCredentialReference } from '@ostral/shared/local-mcp/secrets/secret-rules';
import type { OAuthRefresher } from '../oauth/oauth-refresher';
import type { CustomMcpCredentialStore } from './credential-store';
import type { ResolveConfigError, ResolveFailure } from './resolve-failure';

export interface ResolveConfigInput extends CustomMcpTarget {
  config: McpServerConfig;
  /** For a launch, where an OAuth server without a token is of no use. A check asks the server instead. */
  requireStoredOAuthCredential?: boolean;
}

export type ResolveConfigResult =
  { ok: true; config: McpServerConfig; credentialVersion?: string } | ResolveFailure;

interface ResolveDeps {
  store: CustomMcpCredentialStore;
  refresher: OAuthRefresher;
}

async function lookupReference(
  { store }: ResolveDeps,
  target: CustomMcpTarget,
  { location, value }: { location: string; value: string },
): Promise<{ ok: true; lookup: CredentialLookup } | ResolveFailure> {
  // Puts the location of the value into `detail`, so the caller can point at the header or
  // variable concerned.
  const refuse = (error: ResolveConfigError, message: string) => ({
    ...failure(error, message),
    detail: location,
  });
  const reference = parseCustomMcpCredentialReference(value);
  if (!reference) return refuse('malformed_credential_ref', 'Credential reference is malformed.');
  // Otherwise any entry could name, and so receive, the secret of another.
  if (
    reference.scope !== target.scope ||
    reference.scopeId !== targetScopeId(target) ||
    reference.serverKey !== target.serverKey
  )
    return refuse('malformed_credential_ref', 'Credential reference does not match this MCP server.');

  const found = await store.lookupCredential(target, reference.slot);
  // An ambiguous slot keeps the store's own failure, whose `detail` is the slot.
  if (!found.ok) return found;
  const { lookup } = found;
  if (!lookup) return refuse('missing_credential', 'Credential reference is missing from credentials.enc.');
  // Only a credential that is expired and cannot be refreshed is refused here. One that can be is
  // returned as it is, as this path does not refresh.
  if (!isExpiredWithoutRefresh(lookup)) return { ok: true, lookup };
  return {
    ...refuse('expired_credential', 'Credential reference is expired and must be reauthorized.'),
    credentialVersion: credentialVersionPart(lookup),
  };
}

async function lookupAccessToken(
  { store, refresher }: ResolveDeps,
  input: ResolveConfigInput,
  serverUrl: string,
): Promise<{ ok: true; lookup?: CredentialLookup } | ResolveFailure> {
  const found = await store.lookupOAuthCredential(input, serverUrl);
  if (!found.ok) return found;
  // An expired token is not handed out: either the refresh yields a new lookup, or its failure
  // becomes the result.
  if (found.lookup && isExpiredCredential(found.lookup.credential)) {
    const refreshed = await refresher.refresh(input, found.lookup, serverUrl, { isNeededNow: true });
    return refreshed.ok ? refreshed : refreshed.result;
  }
  // A missing token is a failure only if the caller asked for one to be stored and the entry
  // requires OAuth. Otherwise the result is `ok` without a lookup, and the server is used without
  // a token.
  if (found.lookup || !input.requireStoredOAuthCredential || !mcpServerRequiresOAuth(input.config))
    return found;
  const message = 'OAuth credential is required before this MCP can be used in a session.';
  return { ...failure('missing_credential', message), detail: OAUTH_SLOT };
}

/** A URL with a user name or password cannot be fetched. They are what HTTP sends as a Basic authorization. */
function withUserInfoAsHeader(config: McpServerConfig): McpServerConfig {
  if (config.type === 'stdio') return config;
  const url = new URL(config.url);
  if (!url.username && !url.password) return config;
  // The URL holds both parts percent-encoded, while Basic authorization encodes the plain text.
  // User `a%40b` with password `c` gives `a@b:c` before base64.
  const userInfo = Buffer.from(`${percentDecode(url.username)}:${percentDecode(url.password)}`);
  url.username = '';
  url.password = '';
  // The user info leaves the URL in either case, but it does not replace an Authorization header
  // that is already there.
  const headers = hasAuthorizationHeader(config)
    ? config.headers
    : { ...config.headers, Authorization: `Basic ${userInfo.toString('base64')}` };
  return { ...config, url: url.href, headers };
}

/** The entry as the engine gets it: references and placeholders filled in, and a fresh OAuth token added. */
export async function resolveConfig(
  deps: ResolveDeps,
  input: ResolveConfigInput,
): Promise<ResolveConfigResult> {
  const stored = input.config;
  const conflict = findOAuthSlotConflict(stored);
  if (conflict) return failure('invalid_config', conflict);

  const references = listCredentialValues(stored).filter(({ value }) => isCredentialReference(value));
  // An entry that needs nothing from the store is resolved even when the store is unreadable. A
  // stdio entry needs it only for its references.
  const needsStore = references.length > 0 || (stored.type !== 'stdio' && mcpServerRequiresOAuth(stored));
  const issue = needsStore && (await deps.store.credentialStoreIssue());
  if (issue) return issue;

  const secrets = new Map<string, string>();
  const versions: string[] = [];
  for (const reference of references) {
    const found = await lookupReference(deps, input, reference);
    if (!found.ok) return found;
    // Keyed by the whole reference text, because the mapping below looks values up by their text.
    // The same reference in two places gets the same secret.
    secrets.set(reference.value, headerValueForCredential(found.lookup, found.lookup.id.slot));
    versions.push(credentialVersionPart(found.lookup));
  }
  // The command line is expanded while references are still in place, and a secret found in the
  // map is not expanded again. A secret that happens to look like a placeholder thus stays as it
  // was stored.
  const config = mapCredentialValues(
    expandCommandLine(sdkMcpConfigFromLocalMcpConfig(stored)),
    (_, value) => secrets.get(value) ?? expandPlaceholders(value),
  );

  // A server that declares nothing may still have been signed in to, after it asked during a check.
  if (config.type !== 'stdio' && slotLocations(stored).length === 0) {
    // Uses the URL after placeholders are filled in, since the token's origin is compared with the
    // address that will be called.
    const token = await lookupAccessToken(deps, input, config.url);
    if (!token.ok) return token;
    if (token.lookup) {
      // Spread first, so the token replaces a header of exactly this name.
      config.headers = {
        ...config.headers,
        Authorization: headerValueForCredential(token.lookup, 'headers.Authorization'),
      };
      versions.push(credentialVersionPart(token.lookup));
    }
  }
  return {
    ok: true,
    config: withUserInfoAsHeader(config),
    credentialVersion: combineCredentialVersions(versions),
  };
}
