/*
 * Applies an update patch to a session record, choosing the step by the patch's kind. Results are
 * new records that share their unchanged parts with the old one. Plain fields are set on the
 * session itself and live state goes through `withRuntime`, while patches that touch existing
 * entries also rebuild the goal projection, which is derived from them.
 */
import type { AgentUsage } from '@ostral/core/agent/agent-event';
import {
  clonePendingUserActionRequests,
  type PendingUserActionRequest,
} from '@ostral/core/sessions/pending-user-action-request';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import type { SessionUpdatePatch } from '@ostral/core/sessions/session-event';
import type { SessionTokenUsage } from '@ostral/core/sessions/session-fields';
import { applyEntriesChange } from '@ostral/core/transcript/entries-change';
import { upsertBackgroundTask } from './background-tasks';
import { type ClientSession, normalizeSession, withRuntime } from './client-session';
import { projectGoalTimeline } from './goal-projection';

type Patch<Kind> = Extract<SessionUpdatePatch, { kind: Kind }>;

/** An absent field stays as it is; null clears it. */
function withFields(
  session: ClientSession,
  fields: { [Key in keyof ClientSession]?: ClientSession[Key] | null },
): ClientSession {
  // Only undefined is filtered out, so false, 0 and an empty string are written as they are. `{
  // label: null, name: undefined }` becomes `{ label: undefined }`: the label is overwritten and
  // the name is not touched.
  const changes = Object.entries(fields)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => [key, value ?? undefined]);
  return { ...session, ...Object.fromEntries(changes) };
}

function withState(session: ClientSession, patch: Patch<'session_state'>): ClientSession {
  const { state, currentStatus, tokenUsage, lastMessageAt, asyncOperationOngoing } = patch;
  const next = withFields(session, {
    tokenUsage,
    lastMessageAt,
    isAsyncOperationOngoing: asyncOperationOngoing,
  });
  // Unlike the fields above, `currentStatus` is written even when the patch lacks it, which clears
  // the old status. The `streaming` key is added for idle alone, so a text under way survives
  // other states.
  return withRuntime(next, {
    sessionState: state,
    currentStatus,
    ...(state === 'idle' && { streaming: null }),
  });
}

function withReplacement(
  before: ClientSession,
  { session, entries }: Patch<'session_replaced'>,
): ClientSession {
  // The incoming session is the base, and of the old record only the entries are passed on, for
  // the change to be applied to. Normalizing derives the goal projection again from the result.
  return normalizeSession({ ...session, entries: applyEntriesChange(before.entries, entries) });
}

function withPresentation(session: ClientSession, patch: Patch<'entry_ostral_presentation'>): ClientSession {
  const index = session.entries.findLastIndex(({ uuid }) => uuid === patch.entryUuid);
  const entry = session.entries[index];
  // This also covers an unknown uuid: the index is then -1 and reading it gives undefined. Without
  // this return, `with(-1, …)` would replace the last entry.
  if (entry?.type !== 'user') return session;
  const entries = session.entries.with(index, { ...entry, ostral: patch.ostral });
  // Attachments in `ostral` decide whether a message counts as a goal command, so the new
  // presentation can add or remove a goal anywhere in the transcript. Folding one more entry could
  // not undo that.
  return withRuntime({ ...session, entries }, { goalProjection: projectGoalTimeline(entries) });
}

/**
 * The order of the spreads sets the precedence: zeros, then the previous usage, then the update.
 * With 40 output and 100 input tokens before, an update of 120 input tokens gives 40 and 120. The
 * input count is replaced, not added up, and a cache count that the update lacks keeps its
 * previous value.
 */
function mergeUsage(previous: SessionTokenUsage | undefined, update: AgentUsage): SessionTokenUsage {
  const { inputTokens, cacheReadTokens, cacheCreationTokens } = update;
  return {
    outputTokens: 0,
    totalTokens: 0,
    contextTokens: 0,
    costUsd: 0,
    ...previous,
    inputTokens,
    ...(cacheReadTokens !== undefined && { cacheReadTokens }),
    ...(cacheCreationTokens !== undefined && { cacheCreationTokens }),
  };
}

/** The page only ever adds a request: the main process sends the whole list when it removes one. */
function upsertPendingUserActionRequest(
  session: ClientSession,
  request: PendingUserActionRequest,
): ClientSession {
  // A request that arrives again takes the place of the one with the same id, so it keeps its
  // position and is not listed twice.
  const requests = session.pendingUserActionRequests;
  const index = requests.findIndex(({ requestId }) => requestId === request.requestId);
  return {
    ...session,
    pendingUserActionRequests: index < 0 ? [...requests, request] : requests.with(index, request),
  };
}

export function reduceSessionPatch(session: ClientSession, patch: SessionUpdatePatch): ClientSession {
  // Read from the record as it was before the patch; the two task cases below build their new list
  // from it.
  const { backgroundTasks } = session.runtime;
  switch (patch.kind) {
    case 'session_state':
      return withState(session, patch);
    case 'metadata_flags':
    case 'metadata_basics':
      return withFields(session, patch.patch);
    case 'share_status':
      return withFields(session, { sharedUrl: patch.sharedUrl, sharedId: patch.sharedId });
    // `llmConnection` is derived from the binding, so both have to change together, as they do
    // when a record is normalized.
    case 'connection_binding': {
      const { connectionBinding } = patch;
      return {
        ...session,
        connectionBinding,
        llmConnection: getSelectedSessionConnectionSlug(connectionBinding),
      };
    }
    case 'usage_update':
      return { ...session, tokenUsage: mergeUsage(session.tokenUsage, patch.tokenUsage) };
    case 'session_replaced':
      return withReplacement(session, patch);
    case 'entry_ostral_presentation':
      return withPresentation(session, patch);
    case 'pending_inputs':
      return withRuntime(session, { pendingInputs: patch.pendingInputs });
    case 'pending_auth_requests':
      return withRuntime(session, { pendingAuthRequests: patch.requests });
    case 'pending_workflow_picker':
      // The runtime field uses undefined for no picker, so null cards are converted.
      return withRuntime(session, { pendingWorkflowPicker: patch.cards ?? undefined });
    case 'debug_diagnostics':
      return withRuntime(session, { debugDiagnostics: patch.diagnostics });
    case 'background_task_upserted':
      return withRuntime(session, { backgroundTasks: upsertBackgroundTask(backgroundTasks, patch.task) });
    // Removal goes by the task's own id, whereas an upsert finds its task by the call that started
    // it.
    case 'background_task_removed':
      return withRuntime(session, {
        backgroundTasks: backgroundTasks.filter(({ id }) => id !== patch.taskId),
      });
    // Takes the place of the whole list, so requests that are missing from the patch disappear.
    case 'pending_user_action_requests':
      return { ...session, pendingUserActionRequests: clonePendingUserActionRequests(patch.requests) };
    case 'request_user_input': {
      const { request } = patch;
      return upsertPendingUserActionRequest(session, {
        type: 'ask_user_question',
        requestId: request.requestId,
        request,
      });
    }
    case 'permission_request': {
      const { request } = patch;
      return upsertPendingUserActionRequest(session, {
        type: 'permission_request',
        requestId: request.requestId,
        request,
      });
    }
    case 'browser_wait_for_user': {
      // The patch's `kind` becomes the request's `type`, and its other fields lie directly on the
      // request instead of under `request` as in the two cases above.
      const { kind: type, ...wait } = patch;
      return upsertPendingUserActionRequest(session, { type, ...wait });
    }
    default:
      // A kind without a case gives back the same object, so a comparison by identity sees no
      // change.
      return session;
  }
}
