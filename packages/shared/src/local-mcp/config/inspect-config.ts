/*
 * Lists the MCP servers that a workspace sees, drawn from the global file and its own file, with a
 * summary of how each file was read. Each entry becomes a row with a redacted config and preview,
 * a fingerprint and a state. A workspace key takes precedence over the same key in the global
 * file, whose row stays in the list marked as overridden. The read results feed both the rows and
 * the summaries, so the two describe the same moment.
 */
import type {
  LocalMcpFileSummary,
  LocalMcpInspection,
  LocalMcpScope,
} from '@ostral/core/local-mcp/inspection';
import { localMcpEditToolsDisabled, type McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import {
  compareLocalMcpServerEntries,
  type LocalMcpScopedPathParams,
  type LocalMcpServerEntry,
} from '@ostral/core/local-mcp/server-records';
import { inspectMcpCredentialSlots } from '../secrets/credential-slots';
import { redactCommandPreview, redactMcpConfig, redactUrlPreview } from '../secrets/redact-config';
import {
  describeInvalidServers,
  getLocalMcpConfigPaths,
  type McpConfigReadResult,
  readMcpConfigFile,
  type WorkspaceLocation,
} from './config-files';
import { fingerprintLocalMcpRuntimeConfig } from './fingerprint';

type RowState = Pick<LocalMcpServerEntry, 'effective' | 'effectiveState' | 'disabledReason' | 'overriddenBy'>;

/**
 * The switch stops only stdio servers; those reached by URL stay active when it is off.
 */
function rowStateForConfig(config: McpServerConfig, localMcpServersEnabled: boolean): RowState {
  return config.type === 'stdio' && !localMcpServersEnabled
    ? { effective: false, effectiveState: 'disabled', disabledReason: 'local_mcp_disabled' }
    : { effective: true, effectiveState: 'active' };
}

function describeMcpServerConfig(
  key: string,
  { scope, path }: LocalMcpScopedPathParams,
  config: McpServerConfig,
  state: RowState,
): LocalMcpServerEntry {
  // Takes the unredacted config, as the fingerprint does; the preview and the config placed in the
  // row go through redaction.
  const credentialSlots = inspectMcpCredentialSlots(config);
  return {
    key,
    scope,
    path,
    configFingerprint: fingerprintLocalMcpRuntimeConfig(config),
    editToolsDisabled: localMcpEditToolsDisabled(config),
    transport: config.type,
    preview:
      config.type === 'stdio'
        ? redactCommandPreview([config.command, ...(config.args ?? [])].filter(Boolean))
        : redactUrlPreview(config.url),
    redactedConfig: redactMcpConfig(config),
    ...(credentialSlots.length > 0 && { credentialSlots }),
    ...state,
  };
}

function summarize(scope: LocalMcpScope, read: McpConfigReadResult): LocalMcpFileSummary {
  const { path } = read;
  if (read.ok) {
    // A file can load while some of its entries are invalid. The status then stays 'loaded', and
    // the error names what was skipped.
    const skipped = describeInvalidServers(read.config);
    return {
      status: 'loaded',
      scope,
      path,
      serverCount: Object.keys(read.config.mcpServers).length,
      ...(skipped.length > 0 && { error: skipped.join(', ') }),
    };
  }
  // Only the reason 'invalid' comes with an error text; any other reason is told by the status
  // alone.
  return {
    status: read.reason,
    scope,
    path,
    serverCount: 0,
    ...(read.reason === 'invalid' && { error: read.error }),
  };
}

/** Reads both files anew. One that is missing or invalid has no servers, and so overrides nothing. */
export function inspectLocalMcpConfigForWorkspace(
  workspaceId: string,
  {
    localMcpServersEnabled = true,
    ...location
  }: WorkspaceLocation & { localMcpServersEnabled?: boolean } = {},
): LocalMcpInspection {
  const paths = getLocalMcpConfigPaths(workspaceId, location);
  const global = readMcpConfigFile(paths.global.path);
  const workspace = readMcpConfigFile(paths.workspace.path);
  const workspaceServers = workspace.ok ? workspace.config.mcpServers : {};
  // Raw keys rather than parsed servers: a workspace entry that is invalid still hides the global
  // one of that name, instead of letting it run unnoticed in its place.
  const workspaceKeys = workspace.ok ? (workspace.config.raw.mcpServers ?? {}) : {};
  const overridden: RowState = {
    effective: false,
    effectiveState: 'overridden',
    overriddenBy: paths.workspace,
  };

  const servers = [
    ...Object.entries(workspaceServers).map(([key, config]) =>
      describeMcpServerConfig(
        key,
        paths.workspace,
        config,
        rowStateForConfig(config, localMcpServersEnabled),
      ),
    ),
    ...Object.entries(global.ok ? global.config.mcpServers : {}).map(([key, config]) => {
      // Being overridden is tested before the switch. With local servers off and a stdio entry
      // "db" in both files, the workspace row is disabled and the global row is overridden, so
      // neither is effective.
      const state = Object.hasOwn(workspaceKeys, key)
        ? overridden
        : rowStateForConfig(config, localMcpServersEnabled);
      return describeMcpServerConfig(key, paths.global, config, state);
    }),
  ];
  // The array was built here, so sorting it in place touches nothing shared.
  return {
    workspaceId,
    localMcpServersEnabled,
    files: { global: summarize('global', global), workspace: summarize('workspace', workspace) },
    servers: servers.sort(compareLocalMcpServerEntries),
  };
}
