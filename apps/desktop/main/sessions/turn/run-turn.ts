import {
  markSessionEntriesDelivered,
  type SynthesizedEvents,
  synthesizeUndeliveredEvents,
} from '@ostral/shared/prompts/resolved-events';
import { refreshIdleAgentCredentialsBeforeSend } from '../connections/agent-credentials';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { dispatchTurn } from './dispatch-turn';
import { prepareTurn } from './prepare-turn';
import type { SendErrorSource } from './send-failure';
import { SessionTurnLifecycleController } from './turn-lifecycle';
import type { SessionTurnRequest } from './turn-request';
import { startSessionTurnProcessing } from './turn-start';

/** The engine runs a command only when no context comes with it, so the events wait for the next message. */
function collectUndeliveredEvents(session: SessionInstance, request: SessionTurnRequest): SynthesizedEvents {
  return synthesizeUndeliveredEvents(request.isSlashInvocation ? [] : session.entries);
}

/**
 * Runs a turn up to the point where the agent has its message. The session is running before the first wait.
 * A failure of the turn is shown in the transcript and does not reject.
 */
export async function runTurn(
  context: SessionContext,
  session: SessionInstance,
  request: SessionTurnRequest,
): Promise<void> {
  const undelivered = collectUndeliveredEvents(session, request);
  const contextBlocks = [...(request.options.modelContextBlocks ?? []), ...undelivered.contextBlocks];
  const forceCredentialRefresh = refreshIdleAgentCredentialsBeforeSend(context, session);

  session.currentTurn?.supersede(request.turnId);
  startSessionTurnProcessing(context, session);
  const lifecycle = new SessionTurnLifecycleController(context, session, request.telemetry);
  session.currentTurn = lifecycle;
  request.telemetry?.recordTurnPhase('session_running_emitted');

  let errorSource: SendErrorSource = 'chat-startup';
  try {
    const prepared = await prepareTurn(context, session, {
      request,
      lifecycle,
      contextBlocks,
      forceCredentialRefresh,
    });
    errorSource = 'chat';
    const isSent = prepared && (await dispatchTurn(context, session, prepared));
    if (!isSent || undelivered.deliveredUuids.length === 0) return;
    markSessionEntriesDelivered(session.entries, undelivered.deliveredUuids, new Date().toISOString());
    context.persistSession(session);
  } catch (error) {
    await lifecycle.fail(error, errorSource);
  }
}
