/*
 * Turns a live session into the plain objects that describe it to the outside. The three
 * projections nest: a snapshot is a list item with its entries put back, and a list item contains
 * the runtime projection. Sign-in requests that are still open come from the caller and are passed
 * down through all of them. Lists are copied on the way, so that a later push to the session's own
 * list does not alter a projection already handed out.
 */
import { pickDefined } from '@ostral/core/records/pick';
import { clonePendingUserActionRequests } from '@ostral/core/sessions/pending-user-action-request';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { pickSessionFields } from '@ostral/core/sessions/session-fields';
import {
  legacySessionRouteHandles,
  type SessionListItem,
  type SessionSnapshot,
} from '@ostral/core/sessions/session-list-item';
import { deriveLastMessageRole } from '@ostral/core/sessions/session-preview';
import type {
  AuthElicitationView,
  SessionRuntimeProjection,
  StreamingText,
} from '@ostral/core/sessions/session-runtime-projection';
import { findLastAnswer } from '@ostral/core/transcript/turns';
import { localClaudeSdkRuntimeBindingFromSession } from '../session-runtime/local/runtime-binding';
import type { SessionInstance } from './session-instance';

interface SessionProjectionInput {
  pendingAuthRequests: readonly AuthElicitationView[];
}

function projectStreaming(session: SessionInstance): StreamingText | null {
  // Empty text counts as no streaming, so the projection stays null until the first characters
  // have arrived.
  if (!session.streamingText) return null;
  // Until the engine's uuid is known, the session's id serves as a steady substitute: session `s1`
  // gives `streaming:s1` on every update.
  return {
    targetUuid: session.streamingTargetUuid ?? `streaming:${session.id}`,
    text: session.streamingText,
    ...(session.streamingParentToolUseId ? { parentToolUseId: session.streamingParentToolUseId } : {}),
  };
}

export function buildSessionRuntimeProjection(
  session: SessionInstance,
  { pendingAuthRequests }: SessionProjectionInput,
): SessionRuntimeProjection {
  // Inputs and tasks are copied one level deep; nested objects stay shared. An empty picker list
  // is kept, since an empty array is truthy, while an empty list of sign-in requests leaves its
  // key out.
  return {
    ...pickDefined(session, ['sessionState', 'currentStatus', 'debugDiagnostics']),
    streaming: projectStreaming(session),
    pendingInputs: session.pendingInputs.map((input) => ({ ...input })),
    backgroundTasks: session.backgroundTasks.map((task) => ({ ...task })),
    ...(session.pendingWorkflowPicker && { pendingWorkflowPicker: [...session.pendingWorkflowPicker] }),
    ...(pendingAuthRequests.length > 0 && { pendingAuthRequests: [...pendingAuthRequests] }),
  };
}

export function buildSessionListItemProjection(
  session: SessionInstance,
  input: SessionProjectionInput,
): SessionListItem {
  const { sdkSessionId = '' } = localClaudeSdkRuntimeBindingFromSession(session);
  const legacyRouteHandles = legacySessionRouteHandles({
    id: session.id,
    legacyRouteHandles: [sdkSessionId],
  });
  // Both fields are taken out of the spread below: the task's id goes out only as the flag
  // `isTaskChat`, and `fileVersions` not at all.
  const { todoTaskId, fileVersions: _ofAgent, ...fields } = pickSessionFields(session);
  // Later keys win over the spread fields. The stored `lastMessageRole` is used only when the
  // entries yield none, and `entries` is left empty to keep lists small.
  return {
    ...fields,
    ...pickDefined(session, ['id', 'name', 'etlFailed']),
    ...(legacyRouteHandles.length > 0 && { legacyRouteHandles }),
    llmConnection: getSelectedSessionConnectionSlug(session.connectionBinding),
    lastMessageRole: deriveLastMessageRole(session.entries) ?? session.lastMessageRole,
    lastFinalMessageId: findLastAnswer(session.entries)?.uuid,
    workspaceId: session.workspace.id,
    workspaceName: session.workspace.name,
    isTaskChat: todoTaskId !== undefined,
    entries: [],
    runtime: buildSessionRuntimeProjection(session, input),
    pendingUserActionRequests: clonePendingUserActionRequests(session.pendingUserActionRequests),
  };
}

export function buildSessionSnapshotProjection(
  session: SessionInstance,
  input: SessionProjectionInput & { sessionFolderPath: string },
): SessionSnapshot {
  // `entries` must follow the spread, or the empty list of the list item would win.
  return {
    ...buildSessionListItemProjection(session, input),
    entries: [...session.entries],
    sessionFolderPath: input.sessionFolderPath,
  };
}
