import {
  clonePendingUserActionRequests,
  type PendingUserActionRequest,
  removePendingUserActionRequest,
  upsertPendingUserActionRequest,
} from '@ostral/core/sessions/pending-user-action-request';
import type { SessionUpdatePatch } from '@ostral/core/sessions/session-event';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

type Context = Pick<SessionContext, 'events'>;

function listPatch(session: SessionInstance): SessionUpdatePatch {
  return {
    kind: 'pending_user_action_requests',
    requests: clonePendingUserActionRequests(session.pendingUserActionRequests),
  };
}

/** Adds or replaces a prompt, and tells the windows. Whoever changes a durable prompt also persists the session. */
export function openPrompt(
  { events }: Context,
  session: SessionInstance,
  prompt: PendingUserActionRequest,
): void {
  session.pendingUserActionRequests = upsertPendingUserActionRequest(
    session.pendingUserActionRequests,
    prompt,
  );
  if (prompt.type === 'browser_wait_for_user') {
    const { type: kind, ...wait } = prompt;
    events.sendUpdate(session, { kind, ...wait });
    return;
  }
  if (prompt.type === 'ask_user_question')
    events.sendUpdate(session, { kind: 'request_user_input', request: prompt.request });
  // A task's question is told from the agent's own by its source, which only the whole list carries.
  events.sendUpdate(session, listPatch(session));
}

export function removePendingUserActionRequestAndBroadcast(
  { events }: Context,
  session: SessionInstance,
  requestId: string,
): void {
  const remaining = removePendingUserActionRequest(session.pendingUserActionRequests, requestId);
  if (remaining.length === session.pendingUserActionRequests.length) return;
  session.pendingUserActionRequests = remaining;
  events.sendUpdate(session, listPatch(session));
}
