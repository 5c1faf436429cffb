import { isRecord } from '@ostral/core/json/is-record';
import { truncate } from '@ostral/core/text/truncate';

export type Fields = Record<string, unknown>;

/** Reduces a part of a reply. A value of an unexpected type passes through it unchanged. */
export type Shaper = (value: unknown) => unknown;

export function ofRecord(shape: (record: Fields) => unknown): Shaper {
  return (value) => (isRecord(value) ? shape(value) : value);
}

export function ofList(shape: (list: unknown[]) => unknown): Shaper {
  return (value) => (Array.isArray(value) ? shape(value) : value);
}

export function each(shape: Shaper, limit = Number.POSITIVE_INFINITY): Shaper {
  return ofList((list) => list.slice(0, limit).map((item) => shape(item)));
}

export function cut(max: number): Shaper {
  return (value) => (typeof value === 'string' ? truncate(value, max) : value);
}

/** Applies each shaper to the field of its name. A field that it makes undefined is left out of the JSON text. */
export function reshape(record: Fields, shapers: Record<string, Shaper>): Fields {
  const shaped = { ...record };
  for (const [field, shape] of Object.entries(shapers))
    if (field in record) shaped[field] = shape(record[field]);
  return shaped;
}

export function keepFields(record: Fields, fields: readonly string[]): Fields {
  return Object.fromEntries(Object.entries(record).filter(([field]) => fields.includes(field)));
}

export function without(record: Fields, fields: readonly string[]): Fields {
  return Object.fromEntries(Object.entries(record).filter(([field]) => !fields.includes(field)));
}

export function keeping(fields: readonly string[], shapers: Record<string, Shaper> = {}): Shaper {
  return ofRecord((record) => reshape(keepFields(record, fields), shapers));
}

/** The service puts its payload under `output`. */
export function shapeOutput(reply: unknown, shape: (output: Fields) => Fields): unknown {
  return isRecord(reply) && isRecord(reply.output) ? { ...reply, output: shape(reply.output) } : reply;
}
