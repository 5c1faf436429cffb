import { egressClientTimeoutMs } from '@ostral/core/agent/egress-timeouts';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isLostAnswer } from '@ostral/core/errors/lost-answer';
import type { BackendFetch } from '../backend/backend-fetch';
import { readBackendEnvelope } from './egress-envelope';
import { getSessionBackendFetch } from './session-scoped-tool-callbacks';

type EgressOutcome =
  | { kind: 'answered'; data: unknown }
  | { kind: 'signed_out' }
  | { kind: 'timed_out' }
  | { kind: 'unreachable'; message: string; isAnswerLost: boolean }
  | { kind: 'refused'; status: number; message: string };

/** An outside service behind the backend, with the words in which its failures reach the agent. */
export interface EgressService {
  family: Parameters<typeof egressClientTimeoutMs>[0];
  signedOut: string;
  /** Followed by " timed out after …". */
  action: string;
  /** Follows "Network error calling ". */
  target: string;
  /** Followed by the status and the backend's message. */
  refusal: string;
}

export type EgressAnswer = { ok: true; data: unknown } | { ok: false; error: string };

export function jsonPost(body: unknown): RequestInit {
  return { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) };
}

/** One request to the backend's proxy. The time limit ends when the reply's headers arrive. */
export async function callEgress(
  backendFetch: BackendFetch | null,
  path: string,
  init: RequestInit | undefined,
  timeoutMs: number,
): Promise<EgressOutcome> {
  if (!backendFetch) return { kind: 'signed_out' };
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), timeoutMs);
  let response: Response;
  try {
    response = await backendFetch(path, { ...init, signal: limit.signal });
  } catch (error) {
    return limit.signal.aborted
      ? { kind: 'timed_out' }
      : { kind: 'unreachable', message: toErrorMessage(error), isAnswerLost: isLostAnswer(error) };
  } finally {
    clearTimeout(timer);
  }
  try {
    return { kind: 'answered', data: await readBackendEnvelope(response) };
  } catch (error) {
    return { kind: 'refused', status: response.status, message: toErrorMessage(error) };
  }
}

/** Like `callEgress`, with a failure put into the sentence that the agent reads. */
export async function askEgressService(
  service: EgressService,
  sessionId: string,
  path: string,
  init: RequestInit,
  recordingBytes?: number,
): Promise<EgressAnswer> {
  const timeoutMs = egressClientTimeoutMs(service.family, recordingBytes);
  const outcome = await callEgress(getSessionBackendFetch(sessionId), path, init, timeoutMs);
  switch (outcome.kind) {
    case 'answered':
      return { ok: true, data: outcome.data };
    case 'signed_out':
      return { ok: false, error: service.signedOut };
    case 'timed_out':
      return { ok: false, error: `${service.action} timed out after ${timeoutMs / 1000}s.` };
    case 'unreachable':
      return { ok: false, error: `Network error calling ${service.target}: ${outcome.message}` };
    case 'refused':
      return { ok: false, error: `${service.refusal} (${outcome.status}): ${outcome.message}` };
  }
}
