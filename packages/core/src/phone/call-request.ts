/*
 * Defines the shape of a phone call request and the result type that carries either data or a
 * coded failure. The schema checks types only; `parseVapiCallRequest` trims the fields and applies
 * the format and length rules, returning the first failure instead of throwing.
 */
import { z } from 'zod';

/**
 * A plus, a first digit other than 0, then 1 to 14 more digits; spaces or hyphens inside the
 * number fail.
 */
const E164_PHONE_NUMBER = /^\+[1-9]\d{1,14}$/;
const VAPI_TASK_MAX_CHARS = 500;
const VAPI_CONTEXT_MAX_CHARS = 2000;

export const vapiCallSchema = z.object({
  phoneNumber: z.string().describe('Phone number to call, in E.164 format (e.g. +14155550123)'),
  task: z.string().describe('What the voice assistant should accomplish on the call'),
  context: z.string().optional().describe('Relevant details: account numbers, user name, dates, etc.'),
});

export type VapiCallRequest = z.infer<typeof vapiCallSchema>;

export interface VapiFailure {
  ok: false;
  code:
    | 'invalid_request'
    | 'missing_key'
    | 'unauthorized'
    | 'timeout'
    | 'network'
    | 'not_found'
    | 'upstream'
    | 'unexpected_response';
  /** For the user or the agent. */
  message: string;
}

export type VapiResult<Data> = { ok: true; data: Data } | VapiFailure;

export interface PlacedCall {
  callId: string;
  status?: string;
}

function invalid(message: string): VapiFailure {
  return { ok: false, code: 'invalid_request', message };
}

/** The request trimmed, and without a blank context. */
export function parseVapiCallRequest(request: VapiCallRequest): VapiResult<VapiCallRequest> {
  const phoneNumber = request.phoneNumber.trim();
  const task = request.task.trim();
  const context = request.context?.trim() ?? '';
  if (!phoneNumber) return invalid('Missing "phoneNumber" field');
  if (!E164_PHONE_NUMBER.test(phoneNumber)) return invalid('phoneNumber must be in E.164 format');
  if (!task) return invalid('Missing "task" field');
  // Lengths are measured after trimming: 500 characters pass, 501 do not.
  if (task.length > VAPI_TASK_MAX_CHARS)
    return invalid(`task must be ${VAPI_TASK_MAX_CHARS} characters or fewer`);
  if (context.length > VAPI_CONTEXT_MAX_CHARS)
    return invalid(`context must be ${VAPI_CONTEXT_MAX_CHARS} characters or fewer`);
  // An empty context spreads nothing, so the key is absent rather than blank.
  return { ok: true, data: { phoneNumber, task, ...(context && { context }) } };
}
