/*
 * Places calls and looks them up directly at Vapi, with the user's saved key, phone number and
 * assistant. Both operations first read the setup and return its failure without sending anything.
 * They then send one request through `requestVapi` and turn the reply, read by one shared schema,
 * into the provider's own result types.
 */
import type { VapiResult } from '@ostral/core/phone/call-request';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { z } from 'zod';
import { getLocalVapiSelection, type VapiSelection } from '../config/phone-settings';
import type { PhoneCallProvider } from './call-provider';
import { getStoredVapiApiKey } from './vapi-api-key';
import { requestVapi, STATUS_PROVIDER_NOTE, type VapiAccess, vapiFailure } from './vapi-client';

const NO_KEY =
  'My Vapi assistant is selected, but no Vapi API key is saved. Open Settings > General > Beta to save one.';
const INCOMPLETE_SETUP =
  'My Vapi assistant is selected, but setup is incomplete. Open Settings > General > Beta to choose a Vapi phone number and assistant.';

const text = z.unknown().transform(trimmedText).optional();
/**
 * A malformed `artifact`, `analysis` or `cost` reads as absent, so the id and the status of the
 * call are not lost with it.
 */
const callSchema = z.object({
  id: text,
  status: text,
  endedReason: text,
  startedAt: text,
  endedAt: text,
  transcript: text,
  artifact: z.object({ transcript: text }).optional().catch(undefined),
  analysis: z.object({ summary: text }).optional().catch(undefined),
  cost: z.number().optional().catch(undefined),
});

/**
 * From 10:00:00 to 10:01:30 gives 90. A missing or unreadable time parses to NaN, which fails the
 * comparison below, as does an end before the start; both give undefined.
 */
function secondsBetween(start = '', end = ''): number | undefined {
  const seconds = Math.round((Date.parse(end) - Date.parse(start)) / 1000);
  return seconds >= 0 ? seconds : undefined;
}

/** Calls through the user's own Vapi account. The key and the settings are read afresh for each operation. */
export function createLocalVapiProvider(apiUrl?: string): PhoneCallProvider {
  // A missing phone number or assistant has the same code as a missing key, `missing_key`, and
  // only the message tells them apart. The caller supplies that message, since a status check has
  // more to explain.
  async function readSetup(incomplete: string): Promise<VapiResult<VapiAccess & Required<VapiSelection>>> {
    const apiKey = await getStoredVapiApiKey();
    if (!apiKey) return vapiFailure('missing_key', NO_KEY);
    const { phoneNumberId, assistantId } = getLocalVapiSelection();
    if (!phoneNumberId || !assistantId) return vapiFailure('missing_key', incomplete);
    return { ok: true, data: { apiKey, apiUrl, phoneNumberId, assistantId } };
  }

  return {
    kind: 'vapi',

    async placeCall({ phoneNumber, task, context = '' }) {
      const setup = await readSetup(INCOMPLETE_SETUP);
      if (!setup.ok) return setup;
      const { phoneNumberId, assistantId } = setup.data;
      // The task and the context reach the assistant as variables, so they have an effect only
      // where its prompt uses them.
      const body = {
        phoneNumberId,
        assistantId,
        customer: { number: phoneNumber },
        assistantOverrides: { variableValues: { task, context } },
      };
      // Having a body makes this a POST, and makes `requestVapi` report a broken connection as a
      // call that may have been placed.
      const call = await requestVapi(setup.data, {
        operation: 'call',
        path: '/call',
        body,
        reply: callSchema,
      });
      if (!call.ok) return call;
      const { id, status = 'created' } = call.data;
      // Without an id the call could not be looked up later, so such a reply is a failure even
      // though the request succeeded.
      return id
        ? { ok: true, data: { callId: id, status } }
        : vapiFailure('unexpected_response', 'Vapi did not return a call ID.');
    },

    async getCallStatus(callId) {
      // The selected account may not be the one that placed the call, so the message adds which
      // provider is asked.
      const setup = await readSetup(`${INCOMPLETE_SETUP} ${STATUS_PROVIDER_NOTE}`);
      if (!setup.ok) return setup;
      // The encoding keeps the id a single path segment: "a/b" becomes "a%2Fb".
      const path = `/call/${encodeURIComponent(callId)}`;
      const call = await requestVapi(setup.data, { operation: 'status', path, reply: callSchema });
      if (!call.ok) return call;
      // The transcript inside `artifact` wins over the one at the top level, and an id missing
      // from the reply is replaced by the one asked for.
      const { id, status, endedReason, startedAt, endedAt, transcript, artifact, analysis, cost } = call.data;
      return {
        ok: true,
        data: {
          callId: id ?? callId,
          status,
          endedReason,
          durationSeconds: secondsBetween(startedAt, endedAt),
          transcript: artifact?.transcript ?? transcript,
          summary: analysis?.summary,
          cost,
        },
      };
    },
  };
}
