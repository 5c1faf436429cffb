import { z } from 'zod';

/** A field that reads as absent when it is malformed, so that it cannot cost the record around it. */
export function lenient<Schema extends z.ZodType>(schema: Schema) {
  return schema.optional().catch(undefined);
}

/** A list that reads without its malformed entries. */
export function lenientList<Schema extends z.ZodType>(schema: Schema) {
  return z.array(z.unknown()).transform((entries) =>
    entries.flatMap((entry): z.output<Schema>[] => {
      const read = schema.safeParse(entry);
      return read.success ? [read.data] : [];
    }),
  );
}
