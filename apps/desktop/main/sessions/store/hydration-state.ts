import { pick } from '@ostral/core/records/pick';
import type { PendingInput } from '@ostral/core/sessions/pending-input';
import {
  hydratePersistedPendingUserActionRequests,
  isDurablePendingUserActionRequest,
  type PendingUserActionRequest,
  replacePendingUserActionRequests,
} from '@ostral/core/sessions/pending-user-action-request';
import {
  SESSION_PERSISTENT_FIELDS,
  type SessionFields,
  sessionFieldChanges,
} from '@ostral/core/sessions/session-fields';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { expandStoredPath } from '@ostral/shared/sessions/session-metadata';
import type { OstralSidecar } from '@ostral/shared/sessions/sidecar';
import { fromStoredPendingInput } from '@ostral/shared/sessions/stored-pending-input';
import {
  type LocalClaudeSdkBindingFields,
  type LocalClaudeSdkRuntimeBinding,
  setLocalClaudeSdkRuntimeBinding,
} from '../../session-runtime/local/runtime-binding';
import { adaptContextWindow } from '../build-session-instance';
import type { SessionInstance } from '../session-instance';
import type { PersistedSessionProjection } from './persisted-projection';

/** What a load takes from the sidecar into the session. */
export interface SessionHydrationState
  extends SessionFields,
    Pick<OstralSidecar, 'customTitle' | 'entryExtensionsByUuid'>,
    LocalClaudeSdkBindingFields {
  pendingInputs: PendingInput[];
  pendingUserActionRequests: PendingUserActionRequest[];
}

export interface HydratedProductTranscript {
  entries: SessionEntry[];
  runtimeBinding?: LocalClaudeSdkRuntimeBinding;
  /** Null without a sidecar, or outside the configured workspaces. */
  metadata: PersistedSessionProjection | null;
}

export interface SessionHydrationResult {
  messagesLoaded: boolean;
  transcript: HydratedProductTranscript;
  sessionState: SessionHydrationState | null;
}

export function sessionHydrationStateFromSidecar(sidecar: OstralSidecar): SessionHydrationState {
  return {
    ...pick(sidecar, [...SESSION_PERSISTENT_FIELDS, 'customTitle', 'entryExtensionsByUuid', 'sdkSessionId']),
    sdkCwd: expandStoredPath(sidecar.sdkCwd),
    workingDirectory: expandStoredPath(sidecar.workingDirectory),
    pendingInputs: (sidecar.pendingInputs ?? []).map(fromStoredPendingInput),
    pendingUserActionRequests: hydratePersistedPendingUserActionRequests(sidecar.pendingUserActionRequests),
  };
}

function applyHydrationState(session: SessionInstance, state: SessionHydrationState): void {
  const previousWindow = session.contextWindowBeforeCompaction;
  if (state.sdkSessionId || state.sdkCwd) setLocalClaudeSdkRuntimeBinding(session, state);
  session.name = state.customTitle;
  session.entryExtensionsByUuid = state.entryExtensionsByUuid;
  Object.assign(session, sessionFieldChanges(state));
  adaptContextWindow(session, previousWindow);
  // What waited as the application ended goes, like what waits at a stop, only when the user sends it.
  if (state.pendingInputs.length > 0)
    session.pendingInputs = state.pendingInputs.map(
      (stored) => session.pendingInputs.find(({ id }) => id === stored.id) ?? { ...stored, isHeld: true },
    );
  // A reload can come in the middle of a turn, whose agent still waits for the answers to its prompts.
  const live = session.pendingUserActionRequests.filter(
    (request) => !isDurablePendingUserActionRequest(request),
  );
  replacePendingUserActionRequests(session, [...state.pendingUserActionRequests, ...live]);
}

export function applyLoadedSessionState(session: SessionInstance, result: SessionHydrationResult): void {
  if (result.sessionState) applyHydrationState(session, result.sessionState);
  session.pendingInputsRestored = true;
  // Readers may share this load, and the session appends to its list.
  session.entries = [...result.transcript.entries];
  session.messagesLoaded = result.messagesLoaded;
}
