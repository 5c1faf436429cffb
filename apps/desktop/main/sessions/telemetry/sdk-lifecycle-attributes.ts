/*
 * Flattens an engine lifecycle event into span attributes, leaving out fields the event does not
 * have. The chat span and the turn span share the first mapping; the turn span adds the idle
 * timeout details from the second.
 */
import type { Attributes } from '@opentelemetry/api';
import type { SdkLifecycleEvent } from '@ostral/core/agent/agent-event';
import { withoutUndefined } from '@ostral/core/records/without-undefined';

const MAX_ERROR_MESSAGE_LENGTH = 500;

export function sdkLifecycleAttributes(event: SdkLifecycleEvent): Attributes {
  // Error messages are cut to their first 500 characters, so one of 620 loses its last 120.
  return withoutUndefined({
    'sdk.session_id': event.runtimeSessionId,
    'sdk.last_message_type': event.lastSdkMessageType,
    'sdk.last_message_subtype': event.lastSdkMessageSubtype,
    'ostral.last_agent_event_type': event.lastAgentEventType,
    'ostral.last_event_age_ms': event.lastEventAgeMs,
    'ostral.idle_timeout_ms': event.idleTimeoutMs,
    'ostral.idle_actual_ms': event.idleActualMs,
    'tool.name': event.activeToolName,
    'tool.use_id': event.activeToolUseId,
    'error.name': event.errorName,
    'error.message': event.errorMessage?.slice(0, MAX_ERROR_MESSAGE_LENGTH),
  });
}

export function idleTimeoutAttributes(event: SdkLifecycleEvent): Attributes {
  return withoutUndefined({
    'ostral.idle_timeout_cause': event.idleTimeoutCause,
    'ostral.idle_timeout_evidence_keys': event.idleTimeoutEvidenceKeys?.join(',') || undefined,
    'ostral.idle_timeout_reachability': event.idleTimeoutReachability,
  });
}
