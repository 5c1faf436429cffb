import type { Workspace } from '@ostral/core/config/stored-config';
import { pickDefined } from '@ostral/core/records/pick';
import {
  hydratePersistedPendingUserActionRequests,
  type PendingUserActionRequest,
} from '@ostral/core/sessions/pending-user-action-request';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { OstralSidecar } from '@ostral/shared/sessions/sidecar';

const PROJECTED_KEYS = [
  'createdAt',
  'lastUsedAt',
  'lastMessageAt',
  'preview',
  'label',
  'projectId',
  'todoTaskId',
  'isFlagged',
  'isArchived',
  'archivedAt',
  'hidden',
  'sharedUrl',
  'sharedId',
  'model',
  'advisorModel',
  'effort',
  'contextWindowBeforeCompaction',
  'connectionBinding',
  'triggeredBy',
  'tokenUsage',
] as const;

/** A session's summary as it is persisted. */
export interface PersistedSessionProjection extends Pick<OstralSidecar, (typeof PROJECTED_KEYS)[number]> {
  id: string;
  workspace: Workspace;
  name?: string;
  /** Whether `entries` is the session's complete transcript. */
  messagesLoaded: boolean;
  entries: SessionEntry[];
  pendingUserActionRequests: PendingUserActionRequest[];
}

export function persistedProjectionFromSidecar(
  sidecar: OstralSidecar,
  workspace: Workspace,
  entries: SessionEntry[],
  messagesLoaded = true,
): PersistedSessionProjection {
  return {
    id: sidecar.sessionId,
    workspace,
    name: sidecar.customTitle,
    ...pickDefined(sidecar, PROJECTED_KEYS),
    messagesLoaded,
    entries,
    pendingUserActionRequests: hydratePersistedPendingUserActionRequests(sidecar.pendingUserActionRequests),
  };
}
