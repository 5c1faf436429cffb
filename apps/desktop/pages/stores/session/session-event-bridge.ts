/*
 * Brings the session store in line with the session events that arrive over IPC. Each event's
 * handle is resolved to a session id, and then one path is taken: the precondition dialog, the
 * drafts, a fresh load, a local removal, or the reducer for a session whose transcript is loaded.
 * On the reducer's path the new session is stored before its side effects are carried out. Apart
 * from these events, an invalidated session list fills the store anew, and leaving the window
 * flushes draft saves.
 */
import type { PendingInput } from '@ostral/core/sessions/pending-input';
import type { SessionEvent, SessionUpdatePatch } from '@ostral/core/sessions/session-event';
import { canApplyEntriesChange } from '@ostral/core/transcript/entries-change';
import { isCompactBoundaryEntry, isOstralErrorEntry } from '@ostral/core/transcript/entry-predicates';
import type { SystemEntry } from '@ostral/core/transcript/session-entry';
import { ipcClient } from '../../bridge-client/ipc-client';
import { navigateToSession } from '../../routes/navigation';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { logTurnTiming } from '../../telemetry/turn-timing';
import { appToast } from '../../ui/app-toast';
import { type Unsubscribe, unsubscribeAll } from '../subscriptions';
import { useApiOutageStore } from './api-outage-store';
import { browserWaitToastId } from './browser-wait-toast';
import { applySessionEvent, type SessionSideEffect } from './reducer/apply-session-event';
import type { ClientSession } from './reducer/client-session';
import {
  flushDraftSaves,
  flushDraftSavesBeforeUnload,
  showJoinedDraft,
  showSavedDraft,
  showSavedFiles,
} from './session-drafts';
import { reportFailure } from './session-failures';
import { getSession, sessionIdOf } from './session-handles';
import { hydrateWorkspace, reloadSession, removeSessionLocally, setSession } from './session-loading';
import { dismissPreconditionFailure } from './session-prompts';
import { useSessionStore } from './session-state';

/** A window event whose detail is `{ sessionId }`. */
export const COMPACTION_COMPLETE_EVENT = 'tarnovel:compaction-complete';

let preconditionFailures = 0;

function reportAgentError(
  { errorTitle, errorCode, message }: SystemEntry<'ostral_error'>,
  sessionId: string,
): void {
  // A missing title falls back through `??`, but the message through `||`, so that an empty one
  // still gives the Error some text. Without a title, the message "x" is reported as "Agent Error:
  // x".
  rendererErrorReporter.reportError(
    `${errorTitle ?? 'Agent Error'}: ${message}`,
    new Error(message || 'Agent error'),
    {
      'error.type': 'agent_typed_error',
      'error.code': errorCode ?? 'unknown',
      sessionId,
    },
  );
}

/**
 * Compares the session before and after an event, so each timing is logged on the change only:
 * further deltas find `before.streaming` already set and log nothing.
 */
function logTurnProgress({ runtime: before }: ClientSession, { id, runtime: after }: ClientSession): void {
  if (after.streaming && !before.streaming) logTurnTiming('renderer.first-text', id);
  if (after.currentStatus?.status === 'requesting' && before.currentStatus?.status !== 'requesting')
    logTurnTiming('renderer.thinking-shown', id);
}

function carryOut(effect: SessionSideEffect, session: ClientSession): void {
  if (effect.type === 'set_api_outage') useApiOutageStore.getState().setApiOutage(effect.active);
  else
    appToast.warning('Action needed in Chrome', {
      id: browserWaitToastId(effect.requestId),
      description: effect.reason,
      duration: Number.POSITIVE_INFINITY,
      action: { label: 'Go to chat', onClick: () => navigateToSession(session.id) },
    });
}

function applyToLoaded(session: ClientSession, event: SessionEvent): void {
  if (event.type === 'transcript_entry' && isOstralErrorEntry(event.entry))
    reportAgentError(event.entry, session.id);
  const { nextSession, sideEffects } = applySessionEvent(session, event);
  // Stored before the effects run, since setSession also clears the toasts of browser waits that
  // have ended, and a new toast should come after that.
  setSession(session.id, nextSession);
  logTurnProgress(session, nextSession);
  for (const effect of sideEffects) carryOut(effect, nextSession);
}

/** Whether a replacement builds on entries that the page does not hold. */
function isOutOfStep({ entries }: ClientSession, patch: SessionUpdatePatch | undefined): boolean {
  // Only a replacement can be out of step. Any other patch, or none, answers false.
  return patch?.kind === 'session_replaced' && !canApplyEntriesChange(entries, patch.entries);
}

/** The user may have decided on the message in another window. */
function closeDecidedDialog(sessionId: string, pendingInputs: readonly PendingInput[]): void {
  const asked = useSessionStore.getState().preconditionFailure;
  if (asked?.sessionId !== sessionId) return;
  // The dialog stays only while its own message is still held. Asked about "a", it stays for a
  // held "a", and closes when "a" is gone, is no longer held, or the list is empty.
  if (!pendingInputs.some(({ id, isHeld }) => isHeld && id === asked.pendingInputId))
    useSessionStore.setState({ preconditionFailure: null });
}

function handleSessionEvent(event: SessionEvent): void {
  const sessionId = sessionIdOf(event.sessionId);
  // Sent before the store changes, and for sessions that are not loaded too.
  if (event.type === 'transcript_entry' && isCompactBoundaryEntry(event.entry))
    window.dispatchEvent(new CustomEvent(COMPACTION_COMPLETE_EVENT, { detail: { sessionId } }));

  const patch = event.type === 'ostral_update' ? event.patch : undefined;
  // A session known only from the list counts as absent here, because it has no transcript for an
  // event to build on.
  const session = useSessionStore.getState().loadedSessions.has(sessionId)
    ? getSession(sessionId)
    : undefined;
  // Not part of the chain below: the same patch must still reach the reducer or cause a reload.
  if (patch?.kind === 'pending_inputs') closeDecidedDialog(sessionId, patch.pendingInputs);
  // The dialog and draft patches come before the check for a loaded session, as they need no
  // transcript. A deletion comes after it: for an unloaded session it causes a reload, which
  // removes the session when no record comes back.
  if (patch?.kind === 'skill_precondition_failed') {
    const { kind: _kind, ...missing } = patch;
    // There is one dialog. Another chat's message gives way to this one, and goes back into its own draft.
    const asked = useSessionStore.getState().preconditionFailure;
    if (asked && asked.sessionId !== sessionId) void dismissPreconditionFailure();
    useSessionStore.setState({ preconditionFailure: { id: ++preconditionFailures, sessionId, ...missing } });
  } else if (patch?.kind === 'draft') showSavedDraft(sessionId, patch.text);
  else if (patch?.kind === 'draft_joined') showJoinedDraft(sessionId, patch.text, patch.from);
  else if (patch?.kind === 'draft_files') showSavedFiles(sessionId, patch.files);
  else if (!session || isOutOfStep(session, patch)) {
    // The snapshot holds whatever this event changed.
    void reloadSession(sessionId);
  } else if (patch?.kind === 'session_deleted') removeSessionLocally(sessionId);
  else applyToLoaded(session, event);
}

export function initEventBridge(): Unsubscribe {
  window.addEventListener('beforeunload', flushDraftSavesBeforeUnload);
  // The user may go on in another window.
  window.addEventListener('blur', flushDraftSaves);
  // The window listeners are given as functions that remove them, while the two `ipcClient` calls
  // subscribe right here and hand over what they return.
  return unsubscribeAll(
    () => window.removeEventListener('beforeunload', flushDraftSavesBeforeUnload),
    () => window.removeEventListener('blur', flushDraftSaves),
    ipcClient.onSessionEvent(handleSessionEvent),
    ipcClient.onResourceInvalidated((name) => {
      // Other resources are ignored. A failed refresh is reported without a toast.
      if (name === 'sessions')
        hydrateWorkspace().catch((error: unknown) => reportFailure('Failed to refresh sessions', error));
    }),
  );
}
