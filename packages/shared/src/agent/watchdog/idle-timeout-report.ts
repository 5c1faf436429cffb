/*
 * Reports one classified timeout in two forms, as a trace span and as fields for a lifecycle
 * event. Both carry the cause and the evidence keys, and neither carries the diagnostic text.
 */
import type { SdkLifecycleEvent } from '@ostral/core/agent/agent-event';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { agentTracer } from '../agent-tracer';
import type { IdleTimeoutClassification, IdleTimeoutEvidence } from './classify-idle-timeout';

export function recordIdleTimeoutSpan(
  { cause, evidenceKeys }: IdleTimeoutClassification,
  evidence: IdleTimeoutEvidence,
  agent: { model: string; sessionId?: string },
): void {
  const attributes = withoutUndefined({
    'llm.model': agent.model,
    'agent.chat.idle_timeout_ms': evidence.idleTimeoutMs,
    'agent.chat.idle_actual_ms': evidence.idleActualMs,
    'agent.chat.idle_timeout_cause': cause,
    'agent.chat.idle_timeout_evidence_keys': evidenceKeys.join(','),
    'agent.chat.idle_timeout_connectivity': evidence.connectivity?.reachability,
    'session.id': agent.sessionId,
  });
  // The span ends as soon as it starts, so its own duration means nothing; the length of the
  // silence is in the attributes.
  agentTracer().startSpan('agent.chat.idle_timeout_abort', { attributes }).end();
}

export function idleTimeoutFields(
  { cause, evidenceKeys }: IdleTimeoutClassification,
  evidence: IdleTimeoutEvidence,
): Partial<SdkLifecycleEvent> {
  // The rest is spread into the event, so a field added to the evidence later is published too
  // unless it is taken out here.
  const { waitingForUserInput: _waiting, diagnosticText: _stderr, connectivity, ...observed } = evidence;
  return {
    ...observed,
    idleTimeoutCause: cause,
    idleTimeoutEvidenceKeys: evidenceKeys,
    idleTimeoutReachability: connectivity?.reachability,
  };
}
