import { clonePendingUserActionRequests } from '@ostral/core/sessions/pending-user-action-request';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { legacySessionRouteHandles, type SessionListItem } from '@ostral/core/sessions/session-list-item';
import type { SessionRuntimeProjection } from '@ostral/core/sessions/session-runtime-projection';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { type GoalProjection, projectGoalTimeline } from './goal-projection';

export interface ClientSessionRuntime extends SessionRuntimeProjection {
  goalProjection: GoalProjection;
}

/** The page's record of a session. `entries` is empty until the session is loaded. */
export interface ClientSession extends SessionListItem {
  runtime: ClientSessionRuntime;
  /** The end of a long transcript, to be shown while the whole of it is still on its way. */
  newestEntries?: SessionEntry[];
  /** Known once the session is loaded. */
  sessionFolderPath?: string;
  /** A title is being generated, or a share is being made. */
  isAsyncOperationOngoing?: boolean;
}

export function normalizeSession(record: SessionListItem): ClientSession {
  return {
    ...record,
    legacyRouteHandles: legacySessionRouteHandles(record),
    llmConnection: record.connectionBinding
      ? getSelectedSessionConnectionSlug(record.connectionBinding)
      : record.llmConnection,
    pendingUserActionRequests: clonePendingUserActionRequests(record.pendingUserActionRequests),
    runtime: { ...record.runtime, goalProjection: projectGoalTimeline(record.entries) },
  };
}

export function withRuntime(session: ClientSession, change: Partial<ClientSessionRuntime>): ClientSession {
  return { ...session, runtime: { ...session.runtime, ...change } };
}
