/*
 * Decides how far the configuration alone can take a server, before a process starts or a request
 * goes out. It reads one entry from the config file of its scope and ends either with a target to
 * check or with a finished status. Both carry the same identity, whose fingerprint ties the result
 * to the entry as it was read.
 */
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import type { LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import type { CustomMcpTarget } from '@ostral/shared/local-mcp/credentials/credential-reference';
import { configPathOf, type LocalMcpWorkspace } from '../workspace';
import { readServerEntry } from './read-server-entry';

export type ServerAddress = Pick<LocalMcpServerStatus, 'workspaceId' | 'scope' | 'key'>;
/** A server as it is configured at one moment. */
export type ServerIdentity = ServerAddress & Pick<LocalMcpServerStatus, 'path' | 'configFingerprint'>;
/** What a check or a session found out. */
export type Finding = Pick<
  LocalMcpServerStatus,
  'status' | 'credentialVersion' | 'toolCount' | 'tools' | 'refusedTools' | 'diagnostic'
>;

export interface LocalMcpCheckTarget {
  identity: ServerIdentity;
  credentialTarget: CustomMcpTarget;
  config: McpServerConfig;
}

export function statusForTarget(
  identity: ServerIdentity,
  source: LocalMcpServerStatus['source'],
  finding: Finding,
  checkedAt = Date.now(),
): LocalMcpServerStatus {
  return { ...identity, source, checkedAt, ...finding };
}

/** The entry to check, or the status that the configuration alone already settles. */
export function resolveCheckTarget(
  { scope, key }: ServerAddress,
  workspace: LocalMcpWorkspace,
): ({ ok: true } & LocalMcpCheckTarget) | { ok: false; status: LocalMcpServerStatus } {
  const { path } = configPathOf(workspace, scope);
  const entry = readServerEntry(path, key);
  const identity = {
    workspaceId: workspace.id,
    scope,
    path,
    key,
    configFingerprint: entry.configFingerprint,
  };
  const settled = (status: Finding['status'], diagnostic: Finding['diagnostic']) =>
    ({ ok: false, status: statusForTarget(identity, 'config', { status, diagnostic }) }) as const;

  // An unusable entry is settled first, so a broken global entry reports its own error even if the
  // workspace has the same key.
  if (!entry.ok) return settled(entry.status, { message: entry.message, reason: 'config_invalid' });
  const rival = scope === 'global' && readServerEntry(configPathOf(workspace, 'workspace').path, key);
  // A workspace entry wins even when it is invalid, as long as its key is in the file. A missing
  // file or key leaves the global entry in force.
  if (rival && (rival.ok || rival.present))
    return settled('overridden', { message: 'Workspace config overrides this global entry.' });
  // The switch covers only servers that run as a local command; a remote one goes on to the check.
  if (entry.config.type === 'stdio' && !workspace.localMcpServersEnabled)
    return settled('disabled', { message: 'Local MCP is disabled for this workspace.' });
  return {
    ok: true,
    identity,
    credentialTarget: { workspaceId: workspace.id, scope, serverKey: key },
    config: entry.config,
  };
}
