import type { UserInputResponse } from '@ostral/core/agent/user-input-request';
import {
  clonePendingUserActionRequests,
  findPendingUserActionRequest,
  type PendingUserActionRequest,
  removePendingUserActionRequest,
  upsertPendingUserActionRequest,
} from '@ostral/core/sessions/pending-user-action-request';
import type { SessionUpdatePatch } from '@ostral/core/sessions/session-event';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { closeAnswers } from './answer-drafts';

type Context = Pick<SessionContext, 'events'>;

function listPatch(session: SessionInstance): SessionUpdatePatch {
  return {
    kind: 'pending_user_action_requests',
    requests: clonePendingUserActionRequests(session.pendingUserActionRequests),
  };
}

function promptPatch(session: SessionInstance, prompt: PendingUserActionRequest): SessionUpdatePatch {
  if (prompt.type === 'permission_request') return { kind: prompt.type, request: prompt.request };
  if (prompt.type === 'browser_wait_for_user') {
    const { type: kind, ...wait } = prompt;
    return { kind, ...wait };
  }
  // A task's question is told from the agent's own by its source, which only the whole list carries.
  return prompt.type === 'ask_user_question' && !prompt.source
    ? { kind: 'request_user_input', request: prompt.request }
    : listPatch(session);
}

function describePrompt(prompt: PendingUserActionRequest): string {
  if (prompt.type === 'ask_user_question')
    return prompt.request.questions[0]?.question ?? 'The agent has a question.';
  if (prompt.type === 'permission_request') return `Needs your permission: ${prompt.request.description}`;
  return `Action needed in Chrome: ${prompt.reason}`;
}

/**
 * Adds or replaces a prompt, and tells the windows and the user. Whoever changes a durable prompt also persists the
 * session.
 */
export function openPrompt(
  { events }: Context,
  session: SessionInstance,
  prompt: PendingUserActionRequest,
): void {
  session.pendingUserActionRequests = upsertPendingUserActionRequest(
    session.pendingUserActionRequests,
    prompt,
  );
  events.sendUpdate(session, promptPatch(session, prompt));
  events.notifyUser(session, describePrompt(prompt));
}

/** The one way out for a prompt. `answers` are the user's, if it goes with any. */
export function removePendingUserActionRequestAndBroadcast(
  context: Context,
  session: SessionInstance,
  requestId: string,
  answers: UserInputResponse['answers'] = {},
): void {
  const prompt = findPendingUserActionRequest(session, requestId);
  if (!prompt) return;
  session.pendingUserActionRequests = removePendingUserActionRequest(
    session.pendingUserActionRequests,
    requestId,
  );
  context.events.sendUpdate(session, listPatch(session));
  if (prompt.type === 'ask_user_question') closeAnswers(context, session, prompt.request, answers);
}
