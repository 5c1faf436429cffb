import type { z } from 'zod';

/** A field that reads as absent when it is malformed, so that it cannot cost the record around it. */
export function lenient<Schema extends z.ZodType>(schema: Schema) {
  return schema.optional().catch(undefined);
}
