/*
 * Takes in tool results, elicitations and the engine's server statuses, and passes on those that
 * concern a user server of the session. Each entry point first resolves the reported name to an
 * active user server and drops the report if there is none. The rest goes to the status service,
 * whose answer is handled in the background: an update leads to a broadcast, a refusal or failure
 * to a log line. The entry points return nothing, so a caller cannot wait for the outcome.
 */
import type { ElicitationRequest, McpServerStatus } from '@anthropic-ai/claude-agent-sdk';
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { LocalMcpServerEntry, LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import { parseQualifiedToolName, toEngineName } from '@ostral/core/tools/qualified-tool-name';
import type { Logger } from '@ostral/shared/logging/logger';
import type { LocalMcpStatusPort, StatusRecording, UserServerIdentity } from '../ports';
import type { SessionRuntimeAgent } from '../session-runtime-agent';
import type { AdditionalMcpServers } from './additional-servers';
import { mayUseSource } from './filter-servers';
import { userServerIdentity } from './user-servers';

/** The observer copies what a running agent learns of the user's own MCP servers into their shown status. */
export interface LocalMcpObserverDeps {
  /**
   * Without a service the captures do nothing.
   */
  statusService?: Pick<
    LocalMcpStatusPort,
    'recordRuntimeStatus' | 'recordRuntimeToolResult' | 'recordRuntimeElicitation'
  >;
  broadcastInvalidation(resource: 'localMcpConfig'): void;
  log: Pick<Logger, 'debug' | 'warn'>;
}

interface ObservedSession {
  workspace: { id: string };
  agent?: Pick<SessionRuntimeAgent, 'getMcpServerStatuses'> | null;
  sourceOverrides?: string[];
  lastAdditionalServers?: AdditionalMcpServers;
}

interface LocalMcpRuntimeTarget extends UserServerIdentity {
  server: LocalMcpServerEntry;
}

type LocalStatus = LocalMcpServerStatus['status'];

const RECORDING_NAMES = {
  tool_result: 'tool result',
  elicitation: 'elicitation',
  mcp_server_status: 'server status',
};

/**
 * Used when the engine gives no error text. A status without an entry here is then recorded with
 * no diagnostic.
 */
const DEFAULT_DIAGNOSTICS: Partial<Record<LocalStatus, string>> = {
  degraded: 'Server returned no tools.',
  connected: 'Runtime reported the server connected.',
};

/**
 * Decides whether a reported name stands for a user server that this session really uses. Null
 * means that the report must not be recorded.
 */
function resolveLocalMcpRuntimeTarget(
  session: ObservedSession,
  serverName: string,
): LocalMcpRuntimeTarget | null {
  const { workspace, lastAdditionalServers: build } = session;
  // Both names are converted first, so a configured key still matches when the engine reports it
  // in its own spelling.
  const server = Object.values(build?.userServerEntries ?? {}).find(
    ({ key }) => toEngineName(key) === toEngineName(serverName),
  );
  // An unmatched name gives undefined, which is not 'active', so this check covers it too.
  if (!build || server?.effectiveState !== 'active') return null;
  const { key } = server;
  // The build holds servers from before the source overrides are applied, so they are checked
  // again here.
  if (!mayUseSource(session, key)) return null;
  // A managed server replaces a user's server with the same key. A status reported for that name
  // describes the managed one and must not be written to the user's entry.
  if (key in build.managedServers || key in build.builtInServers) return null;
  return { ...userServerIdentity(workspace.id, server), server };
}

export function isLocalMcpServer(session: ObservedSession, serverName: string): boolean {
  return resolveLocalMcpRuntimeTarget(session, serverName) !== null;
}

/** A turn never waits for a recording, and never hears that one failed. */
function record(
  deps: LocalMcpObserverDeps,
  context: keyof typeof RECORDING_NAMES,
  recording: Promise<StatusRecording> | undefined,
): void {
  // The catch stands after the then, so it also logs an error thrown by the broadcast.
  recording
    ?.then((answer) => {
      // A refusal is an ordinary answer and is logged at debug level, while a rejected promise is
      // a warning.
      if (!answer.ok) deps.log.debug(`[local-mcp-status] ignored ${context}: ${JSON.stringify(answer)}`);
      else if (answer.updated) deps.broadcastInvalidation('localMcpConfig');
    })
    .catch((error: unknown) =>
      deps.log.warn(`[local-mcp-status] failed to record runtime ${RECORDING_NAMES[context]}:`, error),
    );
}

export function captureLocalMcpRuntimeToolEvent(
  session: ObservedSession,
  event: AgentEvent,
  deps: LocalMcpObserverDeps,
): void {
  if (event.type !== 'tool_result') return;
  const name = parseQualifiedToolName(event.toolName);
  // A tool name that does not parse as a qualified one yields no target, and the event is dropped.
  const target = name && resolveLocalMcpRuntimeTarget(session, name.serverSlug);
  if (!name || !target) return;
  const { result, isError } = event;
  // Failed calls are recorded as well, with isError passed along.
  record(
    deps,
    'tool_result',
    deps.statusService?.recordRuntimeToolResult({ ...target, toolName: name.toolSlug, result, isError }),
  );
}

export function captureLocalMcpRuntimeElicitation(
  session: ObservedSession,
  { serverName, mode, url, message }: ElicitationRequest,
  deps: LocalMcpObserverDeps,
): void {
  const target = resolveLocalMcpRuntimeTarget(session, serverName);
  // An elicitation counts only if it sends the user to a url. Other modes are ignored, even for a
  // user server.
  if (mode !== 'url' || !url || !target) return;
  record(
    deps,
    'elicitation',
    deps.statusService?.recordRuntimeElicitation({ ...target, url, ...(message && { message }) }),
  );
}

/** Nothing for a server that is still starting: what its launch check found is better. */
function localStatusForRuntimeMcpStatus(
  { status, tools }: McpServerStatus,
  { transport }: LocalMcpServerEntry,
): LocalStatus | undefined {
  switch (status) {
    case 'connected':
      // An empty list means that the server offers no tools. A missing list says nothing about
      // them, so the server still counts as connected.
      return tools?.length === 0 ? 'degraded' : 'connected';
    case 'needs-auth':
      return 'needs_auth';
    case 'disabled':
      return 'disabled';
    case 'pending':
      return undefined;
    default:
      // Any remaining status counts as a failure: a stdio server is a process that did not start,
      // and any other transport is a server that could not be reached.
      return transport === 'stdio' ? 'start_failed' : 'unavailable';
  }
}

function recordServerStatus(
  session: ObservedSession,
  reported: McpServerStatus,
  deps: LocalMcpObserverDeps,
): void {
  const target = resolveLocalMcpRuntimeTarget(session, reported.name);
  if (!target) return;
  const status = localStatusForRuntimeMcpStatus(reported, target.server);
  // Leaves the stored status as it is.
  if (!status) return;
  // Stays undefined when the engine sent no list, so the recording then carries no tool count. An
  // empty list is recorded as a count of 0.
  const tools = reported.tools?.map(({ name, description, annotations }) => ({
    name,
    ...(description && { description }),
    annotations: { readOnlyHint: annotations?.readOnly, destructiveHint: annotations?.destructive },
  }));
  // An empty error text also falls back to the default. A server connected with no tools is thus
  // recorded as degraded with 'Server returned no tools.'
  const message = reported.error || DEFAULT_DIAGNOSTICS[status];
  const observed = {
    ...target,
    status,
    ...(tools && { toolCount: tools.length, tools }),
    ...(message && { diagnostic: { message } }),
  };
  record(deps, 'mcp_server_status', deps.statusService?.recordRuntimeStatus(observed));
}

export function captureLocalMcpServerStatuses(session: ObservedSession, deps: LocalMcpObserverDeps): void {
  // The engine answers this before it takes up the turn, so it is not asked in vain.
  if (!deps.statusService || Object.keys(session.lastAdditionalServers?.userServerEntries ?? {}).length === 0)
    return;
  // A session without an agent is skipped without a log line.
  session.agent
    ?.getMcpServerStatuses()
    .then((statuses) => {
      // Recordings start in the order of the list, and none waits for the one before it.
      for (const status of statuses) recordServerStatus(session, status, deps);
    })
    .catch((error: unknown) =>
      deps.log.debug(`[local-mcp-status] mcpServerStatus unavailable: ${toErrorMessage(error)}`),
    );
}
