/*
 * Takes a prepared turn up to the point where the agent has it. dispatchTurn may first give the
 * session a title, then has startSessionRuntimeTurn make the trace, the tracker and the observer,
 * and last sends the text with its policy and context. The lifecycle is asked again after awaited
 * steps, since a turn can end while they run, and one that has settled is not sent. The observer
 * hears the agent only from the moment that it is set as the handler, just before the send.
 */
import { dispatchSessionRuntimeSend } from '../../session-runtime/dispatch-send';
import { composeSessionRuntimeSendPolicy } from '../../session-runtime/tools/send-policy';
import { TurnTracker } from '../../session-runtime/turn-tracker';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { RuntimeChatTrace } from '../telemetry/chat-trace';
import { registerModelCallUserMessageTraceForTurn } from './backend-registrations';
import { applySessionTurnInitialTitle } from './initial-title';
import { prepareMissedMessages } from './missed-messages';
import type { PreparedTurn } from './prepare-turn';
import { dispatchSessionRuntimeTestInjections } from './scenario-injection';
import { RuntimeTurnEventObserver } from './turn-observer';
import { buildTurnPolicyContext } from './turn-policy-context';

/** Opens the turn's trace and makes its observer, which does not hear the agent yet. */
function startSessionRuntimeTurn(
  context: SessionContext,
  session: SessionInstance,
  { request, lifecycle, agent, servers, sessionRegistered, onTold }: PreparedTurn,
) {
  const { turnId, telemetry } = request;
  const model = agent.getModel();
  const trace = new RuntimeChatTrace(session, {
    turnId,
    model,
    userQuery: request.runtimeText,
    ostralContextBlockCount: request.options.modelContextBlocks?.length ?? 0,
  });
  const tracker = new TurnTracker({
    sessionId: session.id,
    workspaceId: session.workspace.id,
    sourceSlugToProvider: servers.sourceSlugToProvider,
    model: model || session.model || null,
    monotonic: context.monotonic,
  });
  const observer = new RuntimeTurnEventObserver(context, session, {
    request,
    lifecycle,
    trace,
    tracker,
    onTold,
  });
  // The session, the lifecycle and the observer hold the same tracker, so what one of them records
  // the others see. On the session it takes the place of the one before.
  session.turnTracker = tracker;
  lifecycle.bindRuntime({ trace, tracker, findings: observer.findings });
  trace.injectTraceContextIntoEnv();
  telemetry?.recordTurnPhase('chat_span_started');

  const traceId = trace.traceId();
  // Not awaited here, so that the next steps need not wait for it. The promise carries what
  // recordTurnPhase returns, not isRegistered: whoever waits for it learns that the attempt is
  // over, not how it went.
  const traceRegistered = registerModelCallUserMessageTraceForTurn(context, session, {
    userMessageUuid: turnId,
    otelTraceId: traceId,
    sessionRegistered,
  }).then((isRegistered) =>
    telemetry?.recordTurnPhase('model_call_user_message_trace_registered', {
      'model_call_user_message_trace.registered': isRegistered,
    }),
  );
  return { observer, traceId, traceRegistered };
}

/** Hands the turn to the agent, whose events end it later. It goes no further once the turn has ended. */
export async function dispatchTurn(
  context: SessionContext,
  session: SessionInstance,
  turn: PreparedTurn,
): Promise<void> {
  const { request, lifecycle, agent, servers, contextBlocks, codeModeEnabled } = turn;
  const { connectedApps, localApps } = servers;
  const { services, log } = context;
  log.info(`Starting chat for session ${session.id}`);
  if (request.hasUserRow) await applySessionTurnInitialTitle(context, session, request);
  // The title can take a while. A turn that has ended by now gets no trace, and its tracker does
  // not replace the one on the session.
  if (lifecycle.isSettled) return;

  const { observer, traceId, traceRegistered } = startSessionRuntimeTurn(context, session, turn);
  if (!lifecycle.isSettled) await dispatchSessionRuntimeTestInjections(context, observer, lifecycle);
  const missedMessages = await prepareMissedMessages(context, session, request);
  // How the turn before ends is not to end this one.
  if (turn.replacesTurn) await traceRegistered;
  // The last look before the agent is touched, as nothing is awaited from here to the send. A turn
  // that ended above leaves the agent's handler as it was.
  if (lifecycle.isSettled) return;

  // This replaces the handler of the turn before, so it has to come before the send: the first
  // events would otherwise go to the former observer.
  agent.onEvent = (event) => observer.handle(event);
  if (request.options.ultrathinkEnabled) agent.setUltrathinkOverride(true);
  await dispatchSessionRuntimeSend({
    ...composeSessionRuntimeSendPolicy({
      session,
      traceId,
      turn: request,
      services,
      connectedApps,
      localApps,
      codeModeEnabled,
    }),
    session,
    services,
    log,
    runtimeText: request.runtimeText,
    attachments: request.attachments,
    modelContextBlocks: contextBlocks.length > 0 ? contextBlocks : undefined,
    missedMessages,
    userMessageUuid: request.turnId,
    contextMessageUuid: request.contextMessageUuid,
    mayCallModel: traceRegistered,
    priority: request.options.priority,
    isFromUser: request.options.isFromUser,
    isUnattended: request.isUnattended,
    turnPolicyContext: buildTurnPolicyContext(session, contextBlocks, request),
    recordTurnPhase: (phase, attributes) => request.telemetry?.recordTurnPhase(phase, attributes),
    agent,
  });
}
