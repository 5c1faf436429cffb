/*
 * Parses the params of the calls that act on a turn, on its background work and on its open
 * requests, and passes them to the session manager or to functions that take its context.
 * Malformed params reject the handler's promise, because parsing comes before answer; failures of
 * the work itself come back as answers. Sending is different: it answers at once and lets the turn
 * run on, so a later failure is only logged and recorded here.
 */
import { fail, ok } from '@ostral/contract/envelope';
import type { SessionRpc } from '@ostral/contract/rpc/session';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { SkillPreconditionFailedError } from '@ostral/core/skills/skill-precondition-error';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import { logTurnStep } from '@ostral/shared/agent/turn-timing';
import { ipcLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { z } from 'zod';
import { answer } from '../../ipc/answer';
import type { Handlers } from '../../ipc/handlers';
import { backgroundTasks, killShell, stopTask } from '../background/background-work';
import {
  continueBrowserWaitForUser,
  openBrowserWaitChromeTab,
  refuseRequest,
  respondToPermissionRequest,
  respondToUserInput,
} from '../prompts/answer-prompts';
import type { SessionManager } from '../session-manager';
import { sanitizeRendererSendMessageOptions } from './renderer-options';
import { nonEmpty, sessionParams } from './session-params';

const STARTED = { started: true } as const;

/**
 * The message may be empty, unlike the ids. The options stay unknown here and reach the manager
 * only through sanitizeRendererSendMessageOptions.
 */
const sendParams = sessionParams.extend({
  message: z.string(),
  attachments: z.custom<FileAttachment[]>().nullish(),
  storedAttachments: z.custom<StoredAttachment[]>().nullish(),
  options: z.unknown().optional(),
});
const cancelParams = sessionParams.extend({ silent: z.boolean().optional() });
/**
 * Without a toolUseId the call passes undefined on; an empty string is rejected, so it cannot be
 * mistaken for an absent id.
 */
const backgroundParams = sessionParams.extend({ toolUseId: nonEmpty.optional() });
const shellParams = sessionParams.extend({ shellId: nonEmpty });
const taskParams = sessionParams.extend({ taskId: nonEmpty });
const promptParams = sessionParams.extend({ requestId: nonEmpty });
/**
 * Maps each question id to a list of answers, for example { answers: { q: { answers: ['Oolong'] }
 * } }. A question takes a list even when there is one answer.
 */
const userInputParams = promptParams.extend({
  response: z.object({ answers: z.record(z.string(), z.object({ answers: z.array(z.string()) })) }),
});
const permissionParams = promptParams.extend({
  decision: z.enum(['allow', 'deny']),
  reason: z.string().optional(),
});

/** Lets a send run on after its answer. The session manager shows the user whatever they need to see of a failure. */
function handOver(send: Promise<unknown>) {
  // Nobody awaits this promise, so without the catch a failed send would be an unhandled
  // rejection. An unmet skill precondition is left out of the log and the telemetry; it has its
  // own retry and dismiss calls below.
  send.catch((error: unknown) => {
    if (error instanceof SkillPreconditionFailedError) return;
    ipcLog.error('Error in sendMessage:', error);
    recordError(error, { 'error.context': 'rpc.session.sendMessage' });
  });
  // Returned while the send is still pending: started says that the message was handed over, not
  // that the turn succeeded.
  return ok(STARTED);
}

/** The members of the session family that start, steer and stop a turn. */
export function createSessionTurnRpcs(sessionManager: SessionManager) {
  const { context } = sessionManager;
  // The satisfies at the end checks the handlers against the contract but keeps their exact names
  // in the type. Spreading them in createSessionRpcs therefore still fails to compile if a
  // required call is in none of its parts.
  return {
    'session.sendMessage': async (params) => {
      const { sessionId, message, attachments, storedAttachments, options } = sendParams.parse(params);
      // Must come before the hand-over. After it the caller has already been told that the send
      // started, and an unknown session would show up only in the log.
      if (!context.sessions.resolve(sessionId))
        return fail('resource_not_found', `Session not found: ${sessionId}`);
      logTurnStep('main.ipc-in', sessionId);
      // isFromUser follows the spread, so options from the page cannot override it. Attachments
      // given as null are passed as undefined.
      return handOver(
        sessionManager.sendMessage(
          sessionId,
          message,
          attachments ?? undefined,
          storedAttachments ?? undefined,
          { ...sanitizeRendererSendMessageOptions(options), isFromUser: true },
        ),
      );
    },

    'session.retryPreconditionFailure': async (params) => {
      // Answers as soon as the manager's method returns, without waiting for a result.
      sessionManager.retryPreconditionFailure(sessionParams.parse(params).sessionId);
      return ok(STARTED);
    },

    'session.dismissPreconditionFailure': async (params) => {
      const { sessionId } = sessionParams.parse(params);
      // Waits for the manager and puts the fields it returns beside dismissed, so the page gets
      // them in the same answer.
      return answer('Failed to take a message back', 'final', async () => ({
        dismissed: true as const,
        ...(await sessionManager.dismissPreconditionFailure(sessionId)),
      }));
    },

    'session.cancel': async (params) => {
      const { sessionId, silent } = cancelParams.parse(params);
      return answer('Failed to cancel processing', 'final', () =>
        sessionManager.cancelProcessing(sessionId, silent),
      );
    },

    'session.retryLastMessage': async (params) => {
      const { sessionId } = sessionParams.parse(params);
      // Unlike a send, this reports started only after the manager's promise has resolved, so a
      // retry that fails reaches the caller as an error.
      return answer('Failed to retry message', 'final', () =>
        sessionManager.retryLastMessage(sessionId).then(() => STARTED),
      );
    },

    'session.backgroundTasks': async (params) => {
      const { sessionId, toolUseId } = backgroundParams.parse(params);
      return answer('Failed to background task', 'final', () =>
        backgroundTasks(context, sessionId, toolUseId),
      );
    },

    'session.killShell': async (params) => {
      const { sessionId, shellId } = shellParams.parse(params);
      return answer('Failed to kill shell', 'final', () => killShell(context, sessionId, shellId));
    },

    'session.stopTask': async (params) => {
      const { sessionId, taskId } = taskParams.parse(params);
      return answer('Failed to stop task', 'final', () => stopTask(context, sessionId, taskId));
    },

    'session.respondToUserInput': async (params) => {
      const { sessionId, requestId, response } = userInputParams.parse(params);
      // Yields true when the answer is taken and false when the request is no longer pending, so
      // answering twice is not an error.
      return answer('Failed to respond to user input', 'final', () =>
        respondToUserInput(context, sessionId, requestId, response),
      );
    },

    'session.respondToPermissionRequest': async (params) => {
      // The rest keeps requestId and decision. An empty reason is left out altogether: {
      // requestId: 'r', decision: 'deny', reason: '' } is passed on as { requestId: 'r', decision:
      // 'deny' }.
      const { sessionId, reason, ...response } = permissionParams.parse(params);
      return answer('Failed to respond to permission request', 'final', () =>
        respondToPermissionRequest(context, sessionId, { ...response, ...(reason && { reason }) }),
      );
    },

    'session.continueBrowserWaitForUser': async (params) => {
      const { sessionId, requestId } = promptParams.parse(params);
      return answer('Failed to continue browser wait', 'final', () =>
        continueBrowserWaitForUser(context, sessionId, requestId),
      );
    },

    'session.refuseRequest': async (params) => {
      const { sessionId, requestId } = promptParams.parse(params);
      return answer('Failed to refuse the request', 'final', () =>
        refuseRequest(context, sessionId, requestId),
      );
    },

    'session.openAuthRequestPage': async (params) => {
      const { sessionId, requestId } = promptParams.parse(params);
      // The session is looked up inside the callback, so a lookup that throws becomes a failed
      // answer instead of a rejected call.
      return answer('Failed to open the page', 'final', () =>
        context.authRequests.openPage(context.sessions.require(sessionId), requestId),
      );
    },

    'session.openBrowserWaitChromeTab': async (params) => {
      const { sessionId, requestId } = promptParams.parse(params);
      // Shared by the log lines of one call, so that its start and outcome can be matched by
      // session and request.
      const subject = `[browser-wait] open Chrome tab RPC session=${sessionId} request=${requestId}`;
      ipcLog.info(`${subject} received`);
      // Awaited here rather than returned directly, because the outcome is logged first. A failure
      // arrives as a response with ok unset to true, not as an exception, so the branch below
      // covers both cases.
      const response = await answer('Failed to open browser wait Chrome tab', 'final', () =>
        openBrowserWaitChromeTab(context, sessionId, requestId),
      );
      if (response.ok) ipcLog.info(`${subject} opened=${response.data}`);
      else ipcLog.warn(`${subject} failed: ${response.error.message}`);
      return response;
    },
  } satisfies Partial<Handlers<SessionRpc>>;
}
