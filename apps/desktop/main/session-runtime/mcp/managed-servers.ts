/*
 * Turns the workspace's connected apps into the servers of a turn, or into an empty set with a
 * status that says why there are none. A credential is resolved first, and its JWT then goes to
 * the catalog cache, which gets the port's builder as a callback. Each way out passes through
 * toServerSet, so callers see one shape whether the load worked or not.
 */
import type { McpServerMap } from '@ostral/shared/agent/launch/mcp-servers';
import { sessionLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';
import type { AuthProvider } from '../../auth/auth-provider';
import type { ManagedCatalogPort, ManagedMcpServers } from '../ports';
import { getManagedCatalogSoon, getWorkspaceManagedCatalog } from './managed-catalog-cache';

type ManagedCatalogStatus =
  'loaded' | 'no_auth_provider' | 'no_session' | 'session_expired' | 'refresh_failed' | 'load_failed';

export interface ManagedServerSet
  extends Pick<ManagedMcpServers, 'selfIdentities' | 'accountLabels' | 'localApps'> {
  managedServers: McpServerMap;
  managedSlugToProvider: Record<string, string>;
  managedServerBackendTypes: Record<string, string>;
  managedCatalogStatus: ManagedCatalogStatus;
  /** Only with "load_failed". */
  managedCatalogLoadFailure?: 'transient' | 'permanent';
}

export interface ManagedServersDeps {
  authProvider?: Pick<AuthProvider, 'resolveCredential'> | null;
  backendUrl: string;
  managedCatalog?: ManagedCatalogPort;
  /** Nobody waits for the turn, and it does not start without its apps. */
  isUnattended?: boolean;
}

function toServerSet(
  managedCatalogStatus: ManagedCatalogStatus,
  catalog?: ManagedMcpServers,
): ManagedServerSet {
  // Empty defaults let callers index the maps and search the list without first looking at the
  // status.
  return {
    managedServers: catalog?.servers ?? {},
    managedSlugToProvider: catalog?.slugToProvider ?? {},
    managedServerBackendTypes: catalog?.serverBackendTypes ?? {},
    selfIdentities: catalog?.selfIdentities ?? {},
    accountLabels: catalog?.accountLabels ?? {},
    localApps: catalog?.localApps ?? [],
    managedCatalogStatus,
  };
}

/** The servers of the workspace's connected apps. Never fails: a turn can do without them. */
export async function loadManagedServers(
  { authProvider, backendUrl, managedCatalog, isUnattended }: ManagedServersDeps,
  workspaceId: string,
): Promise<ManagedServerSet> {
  if (!authProvider) return toServerSet('no_auth_provider');
  // No catalog port means that there is nothing to load, which is not a failure: the status is
  // "loaded" with empty maps.
  if (!managedCatalog) return toServerSet('loaded');
  try {
    const credential = await authProvider.resolveCredential();
    if (credential.type !== 'resolved') {
      sessionLog.info(
        `[managed-sources] Managed MCP servers unavailable due to auth state: ${credential.type}`,
      );
      // The credential's type becomes the status unchanged, so a new kind of unresolved credential
      // has to be added to ManagedCatalogStatus as well.
      return toServerSet(credential.type);
    }
    const getCatalog = isUnattended ? getWorkspaceManagedCatalog : getManagedCatalogSoon;
    const catalog = await getCatalog(
      { backendUrl, jwt: credential.jwt, workspaceId },
      { build: (request) => managedCatalog.buildManagedMcpServers(request) },
    );
    const count = Object.keys(catalog.servers).length;
    if (count > 0)
      sessionLog.info(`[managed-sources] Loaded ${count} managed MCP server(s) from backend catalog`);
    return toServerSet('loaded', catalog);
  } catch (error) {
    sessionLog.warn('[managed-sources] Failed to build managed MCP servers; continuing without:', error);
    recordError(error, { 'error.type': 'managed_mcp_server_build' });
    // The catch also covers a rejected resolveCredential, so this predicate is asked about errors
    // that did not come from the catalog, too.
    const managedCatalogLoadFailure = managedCatalog.isRetryableManagedCatalogError(error)
      ? 'transient'
      : 'permanent';
    return { ...toServerSet('load_failed'), managedCatalogLoadFailure };
  }
}
