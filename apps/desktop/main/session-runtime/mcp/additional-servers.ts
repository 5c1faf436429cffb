/*
 * Gathers the MCP servers for a session from three sources at the same time: the user's own, the
 * managed catalog and a leased Chrome browser. Each source yields its own group of fields, and the
 * groups are joined flat into one result, with no decision yet on colliding server keys. The whole
 * build runs inside a telemetry span, which receives the figures of the finished result.
 */
import type { Attributes } from '@opentelemetry/api';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { CHROME_BROWSER_SERVER_KEY } from '@ostral/core/local-mcp/server-key';
import type { McpServerMap } from '@ostral/shared/agent/launch/mcp-servers';
import { sessionLog } from '@ostral/shared/logging/logger';
import { withSpan } from '@ostral/shared/telemetry/spans';
import type { ChromeBrokerPort, ChromeLease, SessionRuntimePorts } from '../ports';
import { loadManagedServers, type ManagedServerSet, type ManagedServersDeps } from './managed-servers';
import {
  loadUserServers,
  serializeUserServerManifest,
  type UserServerOptions,
  type UserServerSet,
} from './user-servers';

/**
 * A descriptor in the meta means that the lease succeeded, and an error text that it failed. Empty
 * meta means that there was no broker to ask.
 */
interface BuiltInServerSet {
  builtInServers: McpServerMap;
  builtInMeta: { chromeDescriptor?: ChromeLease; chromeError?: string };
}

/** The servers that a session may use besides the product's own tools. */
export type AdditionalMcpServers = UserServerSet & ManagedServerSet & BuiltInServerSet;

type BrowserLessor = Pick<ChromeBrokerPort, 'acquireSessionChrome'>;

/**
 * The catalog is left out of the inherited fields because it arrives through ports.
 */
interface AdditionalServersInput extends Omit<ManagedServersDeps, 'managedCatalog'>, UserServerOptions {
  workspaceId: string;
  workspaceRootPath: string;
  sessionId: string;
  ports: Pick<SessionRuntimePorts, 'localMcp' | 'managedCatalog'> & { chromeBroker?: BrowserLessor };
}

async function leaseBrowser(
  broker: BrowserLessor | undefined,
  sessionId: string,
  workspaceId: string,
): Promise<BuiltInServerSet> {
  if (!broker) return { builtInServers: {}, builtInMeta: {} };
  // The await has to stay inside this try. A rejection that got out would fail the Promise.all
  // below and take the user and managed servers with it.
  try {
    const chromeDescriptor = await broker.acquireSessionChrome(sessionId, workspaceId);
    sessionLog.info(`[built-in] Chrome browser MCP registered for session ${sessionId}`);
    return {
      builtInServers: { [CHROME_BROWSER_SERVER_KEY]: chromeDescriptor.serverConfig },
      builtInMeta: { chromeDescriptor },
    };
  } catch (error) {
    sessionLog.warn('[built-in] Chrome browser MCP skipped:', error);
    return { builtInServers: {}, builtInMeta: { chromeError: toErrorMessage(error) } };
  }
}

/** A build, in figures for a span. */
export function describeAdditionalMcpServers(build: AdditionalMcpServers): Attributes {
  const count = (servers: object) => Object.keys(servers).length;
  // Skipped servers are counted apart from loaded ones. With no user server loaded, the spread of
  // false adds nothing, so the manifest attribute is absent rather than empty.
  return {
    'mcp.managed_server_count': count(build.managedServers),
    'mcp.user_server_count': count(build.userServers),
    'mcp.user_server_skipped_count': count(build.skippedUserServerEntries),
    'mcp.local_mcp_edit_policy_disallowed_tool_count': build.localMcpDisallowedTools.length,
    'mcp.local_mcp_edit_policy_skipped_servers': build.localMcpEditPolicySkippedServers.join(','),
    'mcp.built_in_server_count': count(build.builtInServers),
    'mcp.managed_catalog_status': build.managedCatalogStatus,
    ...(count(build.userServers) > 0 && {
      'mcp.user_server_manifest': serializeUserServerManifest(build.userServerEntries),
    }),
  };
}

/** A server that fails its checks, an unreachable catalog and a missing browser are noted in the result, not thrown. */
export function buildAdditionalMcpServers({
  workspaceId,
  workspaceRootPath,
  sessionId,
  agent,
  freeServer,
  ports,
  authProvider,
  backendUrl,
  isUnattended,
}: AdditionalServersInput): Promise<AdditionalMcpServers> {
  return withSpan('mcp.build_additional_servers', { 'workspace.id': workspaceId }, async (span) => {
    // The build takes as long as its slowest source, not the sum of the three. One rejection would
    // reject the whole build, so a source has to report an expected failure as data.
    const [user, managed, builtIn] = await Promise.all([
      loadUserServers(ports.localMcp, workspaceId, workspaceRootPath, { agent, freeServer }),
      loadManagedServers(
        { authProvider, backendUrl, isUnattended, managedCatalog: ports.managedCatalog },
        workspaceId,
      ),
      leaseBrowser(ports.chromeBroker, sessionId, workspaceId),
    ]);
    // A flat spread lets a later group overwrite a field of the same name, so field names have to
    // stay distinct across the three groups.
    const build = { ...user, ...managed, ...builtIn };
    span.setAttributes(describeAdditionalMcpServers(build));
    return build;
  });
}
