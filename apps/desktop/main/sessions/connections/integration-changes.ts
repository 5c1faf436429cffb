/*
 * Brings the MCP servers of running sessions up to date after a change to a managed app.
 * syncManagedIntegrationMutation first tells the listeners and drops the workspace's cached
 * catalog, then rebuilds at most one session at once, and last marks the others that the source
 * concerns. Both paths choose sessions with selectSessionsForRuntimeSourceRefresh, so one rule
 * decides who is affected.
 */
import { getCodeModeEnabled } from '@ostral/shared/config/feature-gates';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { spanSync, withSpan } from '@ostral/shared/telemetry/spans';
import type { RuntimeTurnKind } from '../../session-runtime/launch/runtime-policy';
import { invalidateWorkspaceManagedCatalog } from '../../session-runtime/mcp/managed-catalog-cache';
import type { SessionRuntimeAgent } from '../../session-runtime/session-runtime-agent';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import {
  invalidateSessionRuntimeSource,
  selectSessionsForRuntimeSourceRefresh,
} from '../turn/source-refresh';
import { applySessionRuntimeSourceSnapshot } from '../turn/source-snapshot';

/** Builds the session's MCP servers afresh and hands them to its agent. */
export function rebuildAndSwapServers(
  context: SessionContext,
  session: SessionInstance,
  agent: SessionRuntimeAgent,
  turn: RuntimeTurnKind = { isHeartbeatSweep: false },
  codeModeEnabled = getCodeModeEnabled(),
) {
  return applySessionRuntimeSourceSnapshot(context, session, agent, turn, codeModeEnabled);
}

async function reloadAllServersForSession(context: SessionContext, session: SessionInstance): Promise<void> {
  const { agent } = session;
  // Servers are handed to a live agent, so a session without one has nothing to swap.
  if (!agent) return;
  const { additional } = await withSpan('mcp.reload_session_servers', { 'session.id': session.id }, () =>
    rebuildAndSwapServers(context, session, agent),
  );
  const count = (servers: object) => Object.keys(servers).length;
  context.log.info(
    `Integration reload complete for session ${session.id}: ${count(additional.userServers)} user + ${count(additional.managedServers)} managed MCP servers`,
  );
}

function reloadManagedIntegrationForSource(
  context: SessionContext,
  workspaceId: string,
  sourceSlug: string,
  excludeSessionId?: string,
): void {
  const sessions = selectSessionsForRuntimeSourceRefresh(context.sessions.values(), {
    workspaceId,
    sourceSlug,
    excludeSessionId,
  });
  const attributes = {
    'workspace.id': workspaceId,
    'source.slug': sourceSlug,
    'session.count': sessions.length,
    'integration.reload_scope': 'source',
  };
  // The marking is synchronous and rebuilds nothing here, so its cost stays small however many
  // sessions are selected.
  spanSync('mcp.reload_source_integration', attributes, () =>
    sessions.forEach(invalidateSessionRuntimeSource),
  );
}

/** An app was connected, disconnected or authorised. Only the eager session is rebuilt before its next turn. */
export async function syncManagedIntegrationMutation(
  context: SessionContext,
  workspaceId: string,
  sourceSlug?: string,
  { eagerSessionId }: { eagerSessionId?: string } = {},
): Promise<void> {
  // Sent before the check of the slug, so a change that names no source still reaches the
  // listeners, though no session is touched.
  context.services.broadcastInvalidation('integrations');
  if (!sourceSlug) return;
  // Has to come before the eager rebuild, which could otherwise be built from the catalog as it
  // was before the change.
  invalidateWorkspaceManagedCatalog(workspaceId);

  const eager = eagerSessionId ? context.sessions.resolve(eagerSessionId) : null;
  // The eager session goes through the same selection as a list of one, and is not rebuilt if the
  // source does not concern it.
  if (eager && selectSessionsForRuntimeSourceRefresh([eager], { workspaceId, sourceSlug }).length > 0) {
    // A failure is logged and recorded but not thrown, so the other sessions are still marked
    // below.
    await reloadAllServersForSession(context, eager).catch((error: unknown) => {
      context.log.warn(
        `Failed to eagerly reload managed source ${sourceSlug} for session ${eager.id}:`,
        error,
      );
      recordError(error, {
        'error.type': 'mcp_source_reload',
        'source.slug': sourceSlug,
        'session.id': eager.id,
      });
    });
  }
  // The eager session is excluded, so that servers just rebuilt are not marked for another
  // rebuild.
  reloadManagedIntegrationForSource(context, workspaceId, sourceSlug, eager?.id);
}
