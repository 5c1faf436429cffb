import type { BackendEnvelope, BackendError } from '@ostral/core/account/backend-envelope';
import { z } from 'zod';

export const INVALID_RESPONSE_CODE = 'client/invalid-response';

const errorBody = z.object({
  error: z.union([
    z.string().transform((text) => ({ code: text, message: text })),
    z.object({
      code: z.string().optional().catch(undefined),
      message: z.string().optional().catch(undefined),
    }),
  ]),
});
const successBody = z.object({ ok: z.literal(true), data: z.unknown().optional() });

async function readJson(response: Response): Promise<unknown> {
  return response.json().catch(() => undefined);
}

function errorOf(body: unknown): Partial<BackendError> {
  return errorBody.safeParse(body).data?.error ?? {};
}

/** What a failed reply says of itself, as far as it says anything. */
export async function readBackendError(response: Response): Promise<Partial<BackendError>> {
  return errorOf(await readJson(response));
}

/**
 * Reads the backend's {ok, data | error} reply, whatever its HTTP status. A reply that is not JSON, or
 * whose data does not fit `schema`, becomes the failure "client/invalid-response".
 */
export async function readBackendEnvelope<Data>(
  response: Response,
  schema: z.ZodType<Data>,
): Promise<BackendEnvelope<Data>> {
  const invalid = (why: string) => ({
    code: INVALID_RESPONSE_CODE,
    message: `HTTP ${response.status}: ${why}`,
  });
  const body = await readJson(response);
  if (body === undefined) return { ok: false, error: invalid('non-JSON response') };

  const success = successBody.safeParse(body);
  const data = success.success ? schema.safeParse(success.data.data) : undefined;
  if (data?.success) return { ok: true, data: data.data };

  const fallback = invalid('unexpected response');
  const { code = fallback.code, message = fallback.message } = errorOf(body);
  return { ok: false, error: { code, message } };
}

/** The `data` of a reply whose status has already said that it succeeded. Throws when it does not fit. */
export async function readBackendData<Data>(response: Response, schema: z.ZodType<Data>): Promise<Data> {
  const body = z.object({ data: schema }).safeParse(await readJson(response));
  // Not the schema's own error, which the router would lay at the door of the page's parameters.
  if (!body.success) throw new Error(`HTTP ${response.status}: unexpected response`);
  return body.data.data;
}
