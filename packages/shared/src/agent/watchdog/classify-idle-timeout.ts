/*
 * Decides why an agent turn fell silent and turns the answer into something a caller can act on.
 * The evidence is first reduced to a list of key names, and a turn that waits for its user ends
 * there with a non-terminal result. Otherwise ordered tests pick a single cause, which selects the
 * error shown to the user and labels its detail lines. The cause depends on the evidence alone, so
 * the probe must have run before this code is called.
 */
import type { IdleTimeoutCause } from '@ostral/core/agent/agent-event';
import { createTypedError, RETRY_ACTION } from '@ostral/core/agent/error-definitions';
import type { TypedError } from '@ostral/core/agent/typed-error';
import { hasAny } from '../errors/error-text';
import { type ConnectivityProbeResult, MAX_PROBE_DETAIL_LENGTH } from './connectivity-probe';

/**
 * Only the two durations and the waiting flag are required. When nobody is waiting and none of the
 * optional fields is set, the cause comes out as unknown_timeout.
 */
export interface IdleTimeoutEvidence {
  idleTimeoutMs: number;
  idleActualMs: number;
  waitingForUserInput: boolean;
  lastSdkMessageType?: string;
  lastSdkMessageSubtype?: string;
  lastAgentEventType?: string;
  lastEventAgeMs?: number;
  activeToolName?: string;
  activeToolUseId?: string;
  /** The engine's recent standard error. It is read here, and never copied into the error. */
  diagnosticText?: string;
  connectivity?: ConnectivityProbeResult;
}

type TerminalCause = Exclude<IdleTimeoutCause, 'waiting_for_user'>;

/**
 * The terminal flag is the discriminant: once a caller has checked that it is true, the error is
 * there without a further check.
 */
export type IdleTimeoutClassification = { evidenceKeys: string[] } & (
  | { terminal: false; cause: 'waiting_for_user' }
  | { terminal: true; cause: TerminalCause; error: TypedError }
);

/**
 * Keyed by every terminal cause, so a cause added to IdleTimeoutCause does not compile until it
 * has a text here.
 */
const ERRORS: Record<TerminalCause, Pick<TypedError, 'code' | 'title' | 'message' | 'retryDelayMs'>> = {
  local_network_error: {
    code: 'network_error',
    title: 'Connection Error',
    message: 'Ostral lost network connectivity while waiting for the assistant.',
    retryDelayMs: 1000,
  },
  provider_stream_idle: {
    code: 'service_error',
    title: 'AI Service Timeout',
    message: 'The AI service stopped sending a response before the assistant finished.',
    retryDelayMs: 2000,
  },
  sdk_crash: {
    code: 'service_error',
    title: 'Ostral Runtime Error',
    message: "Ostral's AI runtime stopped unexpectedly. Retry starts a fresh runtime.",
    retryDelayMs: 1000,
  },
  tool_hung: {
    code: 'unknown_error',
    title: 'Tool Timed Out',
    message: 'A Ostral tool stopped responding before the assistant could continue.',
    retryDelayMs: 1000,
  },
  model_idle_timeout: {
    code: 'service_error',
    title: 'Assistant Timed Out',
    message: 'The assistant stopped responding after a tool finished.',
    retryDelayMs: 2000,
  },
  unknown_timeout: {
    code: 'unknown_error',
    title: 'Response Timed Out',
    message: 'Ostral stopped receiving events before the assistant finished. The exact cause is unknown.',
    retryDelayMs: 1000,
  },
};

/**
 * Several tests can hold at once, so their order is the precedence. With "fetch failed" in the
 * text and a tool active, the result is local_network_error when there was no probe, but tool_hung
 * when the probe reached the provider.
 */
function findCause(evidence: IdleTimeoutEvidence): TerminalCause {
  // The patterns below are written in lower case and the regular expression has no i flag, so the
  // text has to be lowered first.
  const text = evidence.diagnosticText?.toLowerCase() ?? '';
  const reachability = evidence.connectivity?.reachability;
  const hasConnectionText =
    /network (error|unreachable)|econnrefused|enotfound|fetch failed|connection (error|reset)|etimedout/.test(
      text,
    );

  if (hasAny(text, 'stream idle timeout', 'partial response received')) return 'provider_stream_idle';
  // The probe outranks the text: unreachable is enough by itself, and reachable overrules a
  // connection error in the output. The text decides only without a probe or when its result was
  // neither of the two, such as unknown.
  if (reachability === 'unreachable' || (reachability !== 'reachable' && hasConnectionText))
    return 'local_network_error';
  if (hasAny(text, 'process exited', 'subprocess crashed', 'sdk subprocess')) return 'sdk_crash';
  if (evidence.activeToolUseId || evidence.activeToolName) return 'tool_hung';
  // No tool is active at this point, so a tool_result as the last event means that the model was
  // due to speak next.
  return evidence.lastAgentEventType === 'tool_result' ? 'model_idle_timeout' : 'unknown_timeout';
}

/**
 * Lists names and no values, so the result tells which evidence existed without its content. The
 * event age is compared with undefined because an age of 0 is evidence too.
 */
function evidenceKeys(evidence: IdleTimeoutEvidence): string[] {
  const present = {
    idle_timeout_ms: true,
    idle_actual_ms: true,
    waiting_for_user_input: evidence.waitingForUserInput,
    last_sdk_message_type: evidence.lastSdkMessageType,
    last_sdk_message_subtype: evidence.lastSdkMessageSubtype,
    last_agent_event_type: evidence.lastAgentEventType,
    last_event_age_ms: evidence.lastEventAgeMs !== undefined,
    active_tool_name: evidence.activeToolName,
    active_tool_use_id: evidence.activeToolUseId,
    diagnostic_text: evidence.diagnosticText,
    connectivity_probe: evidence.connectivity,
  };
  // An empty array vanishes in flatMap, so this filters and maps in one pass, in the order of the
  // literal above.
  return Object.entries(present).flatMap(([key, value]) => (value ? key : []));
}

function detailLines(cause: TerminalCause, evidence: IdleTimeoutEvidence, keys: string[]): string[] {
  // Rounds to whole milliseconds and lifts a negative span, which a clock set back can cause, to
  // 0: 1234.6 becomes 1235 and -5 becomes 0. Undefined passes through, so its line is left out
  // below.
  const wholeMs = (ms: number | undefined) => ms && Math.max(0, Math.round(ms));
  const lines = {
    cause,
    evidence: keys.join(','),
    idleTimeoutMs: evidence.idleTimeoutMs,
    idleActualMs: wholeMs(evidence.idleActualMs),
    lastSdkMessageType: evidence.lastSdkMessageType,
    lastSdkMessageSubtype: evidence.lastSdkMessageSubtype,
    lastAgentEventType: evidence.lastAgentEventType,
    lastEventAgeMs: wholeMs(evidence.lastEventAgeMs),
    activeToolName: evidence.activeToolName,
    activeToolUseId: evidence.activeToolUseId,
    connectivity: evidence.connectivity?.reachability,
    connectivityDetail: evidence.connectivity?.detail?.slice(0, MAX_PROBE_DETAIL_LENGTH),
  };
  // Compares with undefined instead of testing for truth, so an age of 0 still gives the line
  // lastEventAgeMs:0.
  return Object.entries(lines).flatMap(([label, value]) => (value === undefined ? [] : `${label}:${value}`));
}

export function classifyIdleTimeout(evidence: IdleTimeoutEvidence): IdleTimeoutClassification {
  const keys = evidenceKeys(evidence);
  // Has to come before findCause, or a tool that is active while the user is being asked would be
  // reported as hung.
  if (evidence.waitingForUserInput) return { terminal: false, cause: 'waiting_for_user', evidenceKeys: keys };

  const cause = findCause(evidence);
  const error = createTypedError(ERRORS[cause].code, {
    ...ERRORS[cause],
    actions: [RETRY_ACTION],
    details: detailLines(cause, evidence, keys),
    originalError: `idle_timeout:${cause}`,
  });
  return { terminal: true, cause, evidenceKeys: keys, error };
}
