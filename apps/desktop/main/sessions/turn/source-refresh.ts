import { mayUseSource } from '../../session-runtime/mcp/filter-servers';
import type { SessionInstance } from '../session-instance';

interface RuntimeSourceChange {
  workspaceId: string;
  sourceSlug: string;
  /** The session that the caller has reloaded itself. */
  excludeSessionId?: string;
}

export function selectSessionsForRuntimeSourceRefresh(
  sessions: Iterable<SessionInstance>,
  change: RuntimeSourceChange,
): SessionInstance[] {
  return [...sessions].filter(
    (session) =>
      session.workspace.id === change.workspaceId &&
      session.id !== change.excludeSessionId &&
      mayUseSource(session, change.sourceSlug),
  );
}

/** The next turn rebuilds its servers anyway; this keeps readers from seeing servers that are gone until then. */
export function invalidateSessionRuntimeSource(session: SessionInstance): void {
  session.lastAdditionalServers = undefined;
}
