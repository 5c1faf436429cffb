/*
 * Hands one user message to a session's agent. The options are built and checked first, then the
 * agent is called, and log lines, timing steps and turn phases mark both sides of that call. An
 * error at any stage passes to the caller.
 */
import { assertContextBlocksWithinBudget } from '@ostral/core/agent/context-block';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { pickDefined } from '@ostral/core/records/pick';
import { logTurnStep } from '@ostral/shared/agent/turn-timing';
import type { Logger } from '@ostral/shared/logging/logger';
import type { RuntimeSendOptions, RuntimeTurnOptions, SessionRuntimeAgent } from './session-runtime-agent';
import {
  buildSessionRuntimeLocalClaudeSdkToolMaterialization,
  type MaterializationInput,
} from './tools/materialize-tools';

/**
 * 1,200,000 ms, or 20 minutes. The same value goes to the agent and into the recorded turn phase.
 */
export const SESSION_IDLE_TIMEOUT_MS = 20 * 60_000;

type SendOptionsInput = MaterializationInput & RuntimeTurnOptions;

interface SendInput extends SendOptionsInput {
  agent: Pick<SessionRuntimeAgent, 'send'>;
  /** The message as the model reads it. */
  runtimeText: string;
  attachments?: FileAttachment[];
  log: Pick<Logger, 'info'>;
  recordTurnPhase(phase: 'sdk_send_started' | 'sdk_send_enqueued', attributes?: Record<string, number>): void;
}

function buildSessionRuntimeSendOptions(input: SendOptionsInput): RuntimeSendOptions {
  const { modelContextBlocks = [] } = input;
  // Throws when the blocks exceed their budget, so an oversized context stops the send before the
  // agent sees it.
  assertContextBlocksWithinBudget(modelContextBlocks);
  // The tool part is spread first, so the fields after it win if a name occurs twice.
  return {
    ...buildSessionRuntimeLocalClaudeSdkToolMaterialization(input),
    ...pickDefined(input, [
      'missedMessages',
      'userMessageUuid',
      'contextMessageUuid',
      'mayCallModel',
      'priority',
      'isFromUser',
      'isUnattended',
      'turnPolicyContext',
    ]),
    ...(modelContextBlocks.length > 0 && { modelContextBlocks }),
    idleTimeoutMs: SESSION_IDLE_TIMEOUT_MS,
  };
}

/** Settles once the agent has accepted the message. The end of the turn shows in the agent's events. */
export async function dispatchSessionRuntimeSend(input: SendInput): Promise<void> {
  const { agent, session, attachments, log } = input;
  log.info(`Calling agent.send()${attachments?.length ? ` with ${attachments.length} attachment(s)` : ''}`);
  logTurnStep('main.agent-send-start', session.id);
  // Built before the first phase is recorded, so a message that fails here never counts as
  // started.
  const options = buildSessionRuntimeSendOptions(input);

  input.recordTurnPhase('sdk_send_started', { 'ostral.idle_timeout_ms': options.idleTimeoutMs });
  // If this rejects, the start phase stays without its `sdk_send_enqueued` partner.
  await agent.send(input.runtimeText, attachments, options);
  log.info('agent.send() returned');
  logTurnStep('main.agent-send-done', session.id);
  input.recordTurnPhase('sdk_send_enqueued');
}
