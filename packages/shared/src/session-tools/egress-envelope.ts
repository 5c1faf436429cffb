import { isRecord } from '@ostral/core/json/is-record';
import { z } from 'zod';

const optionalText = z.string().optional().catch(undefined);
const failureEnvelope = z.object({
  ok: z.literal(false),
  error: z.object({ code: optionalText, message: optionalText }).optional().catch(undefined),
});

function parseBody(text: string): unknown {
  try {
    return text ? JSON.parse(text) : undefined;
  } catch {
    throw new Error(text);
  }
}

/** The payload of a proxy's reply. Otherwise it throws the most telling text there is, for the agent to read. */
export async function readBackendEnvelope(response: Response): Promise<unknown> {
  const text = await response.text();
  const body = parseBody(text);
  if (!response.ok) {
    const failure = failureEnvelope.safeParse(body).data;
    throw new Error((failure ? failure.error?.message || failure.error?.code : text) || response.statusText);
  }
  if (isRecord(body) && body.ok === true && 'data' in body) return body.data;
  throw new Error('Backend response envelope was malformed');
}
