/*
 * Places calls and looks them up through the backend, which needs a sign-in and no Vapi key of the
 * user's. Both operations go through `callManagedBackend`, which sends the request with
 * `callEgress` and translates each kind of outcome into a Vapi result. The wording and the failure
 * codes come from the Vapi client, so callers can treat both providers alike. The translation
 * depends on the operation, because a call that got no answer may still have been placed.
 */
import type { VapiResult } from '@ostral/core/phone/call-request';
import { z } from 'zod';
import type { BackendFetch } from '../backend/backend-fetch';
import { callEgress, jsonPost } from '../session-tools/egress-request';
import type { PhoneCallProvider } from './call-provider';
import { VAPI_TIMEOUT_SECONDS, vapiFailure, vapiLostAnswer, vapiTimeout } from './vapi-client';

const CALL_PATH = '/api/v1/egress/vapi/call';

const text = z.string().optional().catch(undefined);
const amount = z.number().optional().catch(undefined);
/**
 * One field of the wrong type costs only that field. The parse fails only when the answer is not
 * an object.
 */
const callSchema = z.object({
  callId: z.string().catch(''),
  status: text,
  durationSeconds: amount,
  endedReason: text,
  transcript: text,
  summary: text,
  cost: amount,
});

const SIGNED_OUT = {
  call: 'Vapi calls require managed backend authentication.',
  status: 'Vapi status checks require managed backend authentication.',
};

async function callManagedBackend(
  backendFetch: BackendFetch | null,
  operation: 'call' | 'status',
  path: string,
  init?: RequestInit,
): Promise<VapiResult<z.output<typeof callSchema>>> {
  // The limits are kept in seconds for the messages, and this one is passed on in milliseconds.
  const outcome = await callEgress(backendFetch, path, init, VAPI_TIMEOUT_SECONDS[operation] * 1000);
  switch (outcome.kind) {
    case 'answered': {
      const { data } = callSchema.safeParse(outcome.data);
      return data
        ? { ok: true, data }
        : vapiFailure('unexpected_response', 'The backend did not describe the call.');
    }
    case 'signed_out':
      return vapiFailure('missing_key', SIGNED_OUT[operation]);
    case 'timed_out':
      return vapiTimeout(operation);
    case 'unreachable':
      // This comes before the look at the message, so that a call with a lost answer says it may
      // have been placed. A status check changes nothing and needs no such warning.
      if (operation === 'call' && outcome.isAnswerLost) return vapiLostAnswer();
      // A timeout may show only in the wording of the error, and it then gets the same code as a
      // limit that ran out here.
      return /timeout/i.test(outcome.message)
        ? vapiTimeout(operation)
        : vapiFailure('network', `Network error calling Vapi backend egress: ${outcome.message}`);
    case 'refused':
      // The answer broke off, or the backend got none from the service, which may have placed the call all the same.
      if (operation === 'call' && [200, 500, 503, 504].includes(outcome.status))
        return vapiLostAnswer(`The backend answered ${outcome.status}.`);
      // Reached by a status check with whatever status it was refused, and by a call refused with
      // another one, such as 400.
      return vapiFailure('upstream', `Gateway error (${outcome.status}): ${outcome.message}`);
  }
}

/** Calls through the backend's proxy. There is no `backendFetch` without a sign-in. */
export function createOstralManagedProvider(backendFetch: BackendFetch | null): PhoneCallProvider {
  return {
    kind: 'ostral',
    placeCall: ({ phoneNumber, task, context }) =>
      callManagedBackend(backendFetch, 'call', CALL_PATH, jsonPost({ phoneNumber, task, context })),
    // The encoded id stays one segment below the call path.
    getCallStatus: (callId) =>
      callManagedBackend(backendFetch, 'status', `${CALL_PATH}/${encodeURIComponent(callId)}`),
  };
}
