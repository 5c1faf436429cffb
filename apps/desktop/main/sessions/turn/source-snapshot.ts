/*
 * Rebuilds a session's MCP servers for a turn, hands the filtered set to its agent together with
 * the blocked tools, and returns a snapshot of the result. What was built before filtering stays
 * on the session as `lastAdditionalServers`, where `freeServer` reads which file a chat's server
 * came from. During the build, a server may be taken from other agents that are idle, so one
 * chat's rebuild can reach into others.
 */
import type { Attributes } from '@opentelemetry/api';
import { baseSlugOf } from '@ostral/core/integrations/display-slug';
import { CHROME_BROWSER_SERVER_KEY } from '@ostral/core/local-mcp/server-key';
import { pickDefined } from '@ostral/core/records/pick';
import { type McpServerMap, withoutProfileHolders } from '@ostral/shared/agent/launch/mcp-servers';
import { loadAggregatedBlockedToolNames } from '@ostral/shared/config/permissions';
import { offerGuides } from '@ostral/shared/skills/connector-skills';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { loadWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { buildSessionRuntimeCapabilitySnapshot } from '../../session-runtime/launch/capability-snapshot';
import {
  type RuntimeTurnKind,
  resolveRuntimeBlockedToolNames,
} from '../../session-runtime/launch/runtime-policy';
import {
  type AdditionalMcpServers,
  buildAdditionalMcpServers,
  describeAdditionalMcpServers,
} from '../../session-runtime/mcp/additional-servers';
import { filterAdditionalMcpServers } from '../../session-runtime/mcp/filter-servers';
import type { UserServerIdentity } from '../../session-runtime/ports';
import type { SessionRuntimeAgent } from '../../session-runtime/session-runtime-agent';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

/**
 * The part of the build attributes that is also returned to the caller. The span gets them all.
 */
const TURN_ATTRIBUTES = [
  'mcp.managed_server_count',
  'mcp.user_server_count',
  'mcp.user_server_skipped_count',
  'mcp.built_in_server_count',
  'mcp.user_server_manifest',
];

/**
 * `additional` is all that was built, `merged` what the agent was given after filtering.
 * `connectedApps` comes from the unfiltered servers, so it can name an app that `merged` lacks.
 */
export interface SessionRuntimeSourceSnapshot {
  additional: AdditionalMcpServers;
  merged: McpServerMap;
  sourceSlugToProvider: Record<string, string>;
  /** Those with a server. Each once, however many accounts it has. */
  connectedApps: string[];
  localApps: string[];
  telemetryAttributes: Attributes;
}

/** Logs once for each change, not once for each turn. */
function noteServersHiddenByCodeMode(
  { log }: SessionContext,
  session: SessionInstance,
  keys: string[],
): void {
  // Keys `a` and `b` give `a,b`, and a next turn with the same keys stays silent. An empty list
  // gives undefined, which is stored too, so the same keys are logged again after code mode was
  // off for a turn.
  const signature = keys.join(',') || undefined;
  if (signature && signature !== session.lastCodeModeHiddenUserServerSignature) {
    log.info(
      `[mcp-config] Code-mode hides ${keys.length} user mcp.json server(s) from context: ${keys.join(', ')}. Turn code-mode off to use them.`,
    );
  }
  session.lastCodeModeHiddenUserServerSignature = signature;
}

function describeMergedServers(merged: McpServerMap): Attributes {
  const chrome = merged[CHROME_BROWSER_SERVER_KEY];
  return {
    'mcp.merged_server_keys': Object.keys(merged).join(','),
    'mcp.merged_server_types': Object.entries(merged)
      .map(([key, { type }]) => `${key}:${type ?? 'in-process'}`)
      .join(','),
    ...(chrome && 'command' in chrome && { 'mcp.chrome_proxy_command': chrome.command }),
  };
}

/**
 * Ends a server in every chat that is idle, and in the spare agent. Each gets it back with its next message. A browser
 * stays for an hour with a chat that has used it, since the user may be signing in there.
 */
async function freeServer(
  { sessions, spareAgent }: SessionContext,
  agent: SessionRuntimeAgent,
  { path, key }: Pick<UserServerIdentity, 'path' | 'key'>,
): Promise<boolean> {
  // A chat with no entry for `key` passes the path test, as its path falls back to the one asked
  // for. Whether its agent holds the server is settled in the next step.
  const idle = sessions.list().filter(
    (session) =>
      !isSessionActive(session) &&
      session.backgroundTasks.length === 0 &&
      // Another workspace may have a server of the same name.
      (session.lastAdditionalServers?.userServerEntries[key]?.path ?? path) === path,
  );
  // The spare agent joins without a test for activity, and the agent that asks is left out, since
  // it is the one to get the server.
  const holders = [...idle.map((session) => session.agent), spareAgent.agent].filter((other) => {
    if (!other || other === agent) return false;
    const launched = other.getLaunchedMcpServers();
    // While `idleSince` is undefined, servers that `withoutProfileHolders` removes do not count as
    // held, so they are not dropped from that agent.
    return key in (other.idleSince === undefined ? withoutProfileHolders(launched) : launched);
  });
  // One failed drop does not keep the others from finishing. The result says that there were
  // holders, not that each let go.
  await Promise.allSettled(holders.map((holder) => holder?.dropMcpServer(key)));
  return holders.length > 0;
}

/** Builds the session's MCP servers afresh and hands them to its agent, with the tools that stay blocked. */
export function applySessionRuntimeSourceSnapshot(
  context: SessionContext,
  session: SessionInstance,
  agent: SessionRuntimeAgent,
  turn: RuntimeTurnKind,
  codeModeEnabled: boolean,
): Promise<SessionRuntimeSourceSnapshot> {
  const { services } = context;
  const { id: workspaceId, rootPath } = session.workspace;
  return withSpan('mcp.rebuild_servers', { 'workspace.id': workspaceId }, async (span) => {
    const additional = await buildAdditionalMcpServers({
      workspaceId,
      workspaceRootPath: rootPath,
      sessionId: session.id,
      agent,
      // Merely opening a chat takes nothing from another.
      freeServer: session.agent === agent ? (server) => freeServer(context, agent, server) : undefined,
      ports: services,
      authProvider: services.authProvider,
      backendUrl: services.backendUrl,
      isUnattended: turn.isUnattended,
    });
    session.lastAdditionalServers = additional;
    // Adds up over the turns: a user server given earlier stays listed, a newer entry replaces one
    // of the same key, and a key that now belongs to a managed server goes. With `a` and `b` from
    // before, `b` and `c` built now and `a` managed, `b` and `c` remain.
    session.givenUserServers = Object.fromEntries(
      Object.entries({ ...session.givenUserServers, ...additional.userServerEntries }).filter(
        ([key]) => !(key in additional.managedServers),
      ),
    );
    offerGuides(Object.keys(additional.userServers));
    const { merged } = filterAdditionalMcpServers(additional, session.sourceOverrides, {
      codeModeManagedConnectorsOnly: codeModeEnabled,
    });
    // Taken from the unfiltered set, which still has the user servers. With code mode off the list
    // is empty, and that resets the remembered signature.
    const hiddenKeys = codeModeEnabled ? Object.keys(additional.userServers) : [];
    noteServersHiddenByCodeMode(context, session, hiddenKeys);

    agent.setCodeModeEnabled(codeModeEnabled);
    // Gets `merged`, so servers that the filter took out do not reach the agent. Blocked tools
    // come from three places: the workspace's permissions, the local servers, and the session with
    // its kind of turn.
    agent.applyCapabilitySnapshot(
      buildSessionRuntimeCapabilitySnapshot({
        sourceMcpServers: merged,
        accountLabels: additional.accountLabels,
        workspaceBlockedToolNames: loadAggregatedBlockedToolNames(rootPath),
        localMcpBlockedToolNames: additional.localMcpDisallowedTools,
        runtimeBlockedToolNames: resolveRuntimeBlockedToolNames(session, turn),
      }),
    );

    const buildAttributes = describeAdditionalMcpServers(additional);
    // With no workspace config, or no such setting in it, local servers are reported as enabled.
    span.setAttributes({
      ...buildAttributes,
      ...describeMergedServers(merged),
      'mcp.code_mode_hidden_user_server_count': hiddenKeys.length,
      'mcp.local_mcp_enabled': loadWorkspaceConfig(rootPath)?.localMcpServers?.enabled ?? true,
    });
    // The provider map is a copy, so a change to it leaves the one in `additional` as it was.
    return {
      additional,
      merged,
      sourceSlugToProvider: { ...additional.managedSlugToProvider },
      connectedApps: [...new Set(Object.keys(additional.managedServers).map(baseSlugOf))],
      localApps: additional.localApps,
      telemetryAttributes: {
        'mcp.server_count': Object.keys(merged).length,
        ...pickDefined(buildAttributes, TURN_ATTRIBUTES),
      },
    };
  });
}
