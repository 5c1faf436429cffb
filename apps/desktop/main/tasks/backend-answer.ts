import type { BackendError } from '@ostral/core/account/backend-envelope';
import type { z } from 'zod';
import { INVALID_RESPONSE_CODE, readBackendEnvelope, readBackendError } from '../backend/backend-envelope';
import { RETRY, Refusal } from '../ipc/refusal';

/** The task API's callers word a failed status and a refusal inside a 2xx answer differently, so they stay apart. */
export type BackendAnswer<Data> =
  | { kind: 'data'; data: Data }
  | { kind: 'refusal'; error: BackendError }
  | { kind: 'status'; status: number; body: string; error: Partial<BackendError> };

/** Throws when a 2xx answer cannot be read. */
export async function readAnswer<Data>(
  response: Response,
  schema: z.ZodType<Data>,
): Promise<BackendAnswer<Data>> {
  if (!response.ok) {
    const body = await response.text().catch(() => '');
    return {
      kind: 'status',
      status: response.status,
      body,
      error: await readBackendError(new Response(body)),
    };
  }
  const envelope = await readBackendEnvelope(response, schema);
  if (envelope.ok) return { kind: 'data', data: envelope.data };
  if (envelope.error.code === INVALID_RESPONSE_CODE) throw new Error(envelope.error.message);
  return { kind: 'refusal', error: envelope.error };
}

/** The data of an answer. A failed status throws "<failure>: <status>", and a refusal its own message. */
export async function dataOrThrow<Data>(
  request: Promise<BackendAnswer<Data>>,
  failure: string,
  { withBody = false } = {},
): Promise<Data> {
  const answer = await request;
  if (answer.kind === 'data') return answer.data;
  if (answer.kind === 'refusal') throw new Refusal('internal', answer.error.message, RETRY);
  throw new Error(`${failure}: ${answer.status}${withBody ? ` ${answer.body}` : ''}`);
}
