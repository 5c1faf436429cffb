import { pick, pickDefined } from '@ostral/core/records/pick';
import type { PendingInput } from '@ostral/core/sessions/pending-input';
import {
  hydratePersistedPendingUserActionRequests,
  isDurablePendingUserActionRequest,
  type PendingUserActionRequest,
  replacePendingUserActionRequests,
} from '@ostral/core/sessions/pending-user-action-request';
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

/** The sidecar decides these, even by having no value. */
const AUTHORITATIVE_KEYS = [
  'lastReadMessageId',
  'hasUnread',
  'sharedUrl',
  'sharedId',
  'triggeredBy',
  'entryExtensionsByUuid',
] as const;

/** The session keeps its own value of these when the sidecar has none. */
const OVERRIDING_KEYS = [
  'createdAt',
  'lastUsedAt',
  'lastMessageAt',
  'preview',
  'messageCount',
  'compactionCount',
  'label',
  'projectId',
  'todoTaskId',
  'workingDirectory',
  'sourceOverrides',
  'connectionBinding',
  'model',
  'advisorModel',
  'effort',
  'contextWindowBeforeCompaction',
] as const;

type StoredKey = (typeof AUTHORITATIVE_KEYS)[number] | (typeof OVERRIDING_KEYS)[number] | 'customTitle';

/** What a load takes from the sidecar into the session. */
export interface SessionHydrationState extends Pick<OstralSidecar, StoredKey>, LocalClaudeSdkBindingFields {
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
    ...pickDefined(sidecar, [...AUTHORITATIVE_KEYS, ...OVERRIDING_KEYS, 'customTitle', 'sdkSessionId']),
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
  Object.assign(session, pick(state, AUTHORITATIVE_KEYS), pickDefined(state, OVERRIDING_KEYS));
  adaptContextWindow(session, previousWindow);
  if (state.pendingInputs.length > 0) session.pendingInputs = [...state.pendingInputs];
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
