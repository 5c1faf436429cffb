/*
 * Finds the server URL to use for a stored credential. It looks first for a matching configured
 * entry in the candidate workspaces and then falls back to the resource named in the credential's
 * own discovery state. Either URL must pass `wasIssuedFor`.
 */
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { inspectLocalMcpConfigForWorkspace } from '@ostral/shared/local-mcp/config/inspect-config';
import { wasIssuedFor } from '@ostral/shared/local-mcp/credentials/oauth-tokens';
import { parseBrowserAuthUrl } from '../browser-auth-url';
import type { CustomMcpOAuthCredentialRecord } from '../credentials/credential-store';
import type { ServerIdentity } from '../status/check-target';

/** Where a stored credential's server lives, and the entry whose status shows a failure. */
export interface LocalMcpOAuthServerContext {
  serverUrl: string;
  /**
   * Absent when the URL came from the discovery state, as no entry was matched then.
   */
  statusTarget?: ServerIdentity;
}

function workspaceCandidates({
  target,
}: CustomMcpOAuthCredentialRecord): { id: string; rootPath?: string }[] {
  const workspaces = getWorkspaces();
  // If the workspace is gone this gives an empty list, and only the discovery state can still
  // supply a URL.
  if (target.scope === 'workspace') return workspaces.filter(({ id }) => id === target.workspaceId);
  return workspaces.length > 0 ? workspaces : [{ id: 'global' }];
}

export function resolveServerContext(
  record: CustomMcpOAuthCredentialRecord,
): LocalMcpOAuthServerContext | undefined {
  const { target, credential } = record;
  const usable = (text: unknown) => {
    const url = typeof text === 'string' ? parseBrowserAuthUrl(text)?.href : undefined;
    return url && wasIssuedFor(credential, url) ? url : undefined;
  };
  for (const { id, rootPath } of workspaceCandidates(record)) {
    const row = inspectLocalMcpConfigForWorkspace(id, { workspaceRootPath: rootPath }).servers.find(
      ({ scope, key, transport }) =>
        scope === target.scope && key === target.serverKey && transport !== 'stdio',
    );
    const serverUrl = usable(row?.redactedConfig.url);
    // A match whose URL is unusable does not end the search, because another workspace may hold a
    // usable one.
    if (!row || !serverUrl) continue;
    const { scope, path, key, configFingerprint } = row;
    return { serverUrl, statusTarget: { workspaceId: id, scope, path, key, configFingerprint } };
  }
  const serverUrl = usable(credential.oauthDiscoveryState?.resourceMetadata?.resource);
  return serverUrl ? { serverUrl } : undefined;
}
