/*
 * Builds the summary of a session from its sidecar, together with a workspace and entries that the
 * caller supplies. It reads nothing from disk, and the entries are passed on as the same array.
 */
import type { Workspace } from '@ostral/core/config/stored-config';
import {
  hydratePersistedPendingUserActionRequests,
  type PendingUserActionRequest,
} from '@ostral/core/sessions/pending-user-action-request';
import { pickSessionFields, type SessionFields } from '@ostral/core/sessions/session-fields';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { OstralSidecar } from '@ostral/shared/sessions/sidecar';

/** A session's summary as it is persisted. */
export interface PersistedSessionProjection extends SessionFields {
  id: string;
  workspace: Workspace;
  name?: string;
  /** Whether `entries` is the session's complete transcript. */
  messagesLoaded: boolean;
  entries: SessionEntry[];
  pendingUserActionRequests: PendingUserActionRequest[];
}

/**
 * Whoever passes only part of the transcript, or none, has to set messagesLoaded to false, since
 * the default declares the entries complete.
 */
export function persistedProjectionFromSidecar(
  sidecar: OstralSidecar,
  workspace: Workspace,
  entries: SessionEntry[],
  messagesLoaded = true,
): PersistedSessionProjection {
  return {
    ...pickSessionFields(sidecar),
    id: sidecar.sessionId,
    workspace,
    name: sidecar.customTitle,
    messagesLoaded,
    entries,
    pendingUserActionRequests: hydratePersistedPendingUserActionRequests(sidecar.pendingUserActionRequests),
  };
}
