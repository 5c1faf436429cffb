import type { Context } from 'hono';
import type { z } from 'zod';
import { ApiError } from './api-error';

/** The request's JSON body. One that does not fit the schema is answered 400. */
export async function readJson<Schema extends z.ZodType>(
  c: Context,
  schema: Schema,
): Promise<z.output<Schema>> {
  const body: unknown = await c.req.json().catch(() => {
    throw new ApiError(400, 'invalid_request', 'The request body is not JSON.');
  });
  return schema.parse(body);
}

/** The success envelope. */
export function answerData(c: Context, data: unknown, status: 200 | 201 = 200): Response {
  return c.json({ ok: true, data }, status);
}
