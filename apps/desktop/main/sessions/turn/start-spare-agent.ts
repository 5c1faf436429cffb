/*
 * Launches an agent for a chat before its first message and leaves it in the context's spare slot,
 * with a fingerprint of the input it was launched from. startSpareAgent reserves the slot and gets
 * a signal that aborts when the reservation is no longer wanted. launchSpare then previews the
 * input, creates the agent, connects its servers, starts it and fills the slot, and looks at the
 * signal again after slow steps. An error on the way is logged and ends the attempt.
 */
import { setImmediate as nextTask } from 'node:timers/promises';
import type { SpanContext } from '@opentelemetry/api';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { getCodeModeEnabled, getThinCloudEnabled } from '@ostral/shared/config/feature-gates';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { createSessionRuntimeAgent } from '../../session-runtime/create-session-runtime-agent';
import { findFoldersOf } from '../../session-runtime/local/sdk-cwd-integrity';
import { buildSessionRuntimeLocalClaudeSdkToolMaterialization } from '../../session-runtime/tools/materialize-tools';
import { composeSessionRuntimeSendPolicy } from '../../session-runtime/tools/send-policy';
import { rebuildAndSwapServers } from '../connections/integration-changes';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { injectTraceContext } from '../telemetry/chat-trace';
import { sessionTelemetryAttributes } from '../telemetry/session-attributes';
import { previewAgentInput } from './session-agent';
import { launchFingerprint } from './spare-agent-slot';

const USER_TURN = { isHeartbeatSweep: false };

async function launchSpare(
  context: SessionContext,
  session: SessionInstance,
  unwanted: AbortSignal,
  trace: SpanContext,
): Promise<void> {
  await findFoldersOf(session);
  const input = await previewAgentInput(context, session);
  if (unwanted.aborted) return;
  // Taken before the trace context is written into envOverrides, which belongs to this same input,
  // so the trace of this launch cannot enter the fingerprint.
  const fingerprint = launchFingerprint(input);
  const { envOverrides } = input;
  if (envOverrides) injectTraceContext(envOverrides, trace);
  const agent = createSessionRuntimeAgent(input);
  // From here on an abort disposes of the agent, so a later return needs no cleanup. No await may
  // come between the check above and this line: a listener added to a signal that has already
  // aborted is not called.
  unwanted.addEventListener('abort', () => agent.dispose());

  const codeModeEnabled = getCodeModeEnabled();
  const { connectedApps, localApps } = await rebuildAndSwapServers(
    context,
    session,
    agent,
    USER_TURN,
    codeModeEnabled,
  );
  // The listener has already disposed of the agent, which must now neither start nor fill the
  // slot.
  if (unwanted.aborted) return;
  const turn = {
    session,
    services: context.services,
    traceId: trace.traceId,
    turn: USER_TURN,
    connectedApps,
    localApps,
    codeModeEnabled,
  };
  agent.startSpare?.(
    buildSessionRuntimeLocalClaudeSdkToolMaterialization({
      ...turn,
      ...composeSessionRuntimeSendPolicy(turn),
    }),
  );
  context.spareAgent.fill({ agent, fingerprint, envOverrides, trace });
}

/**
 * Starts the engine of a new chat while its first message is being written. Never fails: a send that finds no spare
 * launches an agent itself, and reports what is wrong.
 */
export async function startSpareAgent(context: SessionContext, sessionId: string): Promise<void> {
  const session = context.sessions.get(sessionId);
  if (!session || session.hidden || getThinCloudEnabled()) return;
  // Reserved before the first await, so that chats claim the slot in the order in which they were
  // opened.
  const unwanted = context.spareAgent.reserve(sessionId);
  // The window is waiting to hear of its new chat.
  await nextTask();
  try {
    await withSpan('agent.start_spare', sessionTelemetryAttributes(session), (span) =>
      launchSpare(context, session, unwanted, span.spanContext()),
    );
  } catch (error) {
    context.log.info(`No spare agent for session ${sessionId}: ${toErrorMessage(error)}`);
    // Once aborted, the slot may belong to another chat, and clearing it would take away that
    // chat's spare.
    if (!unwanted.aborted) context.spareAgent.clear();
  }
}
