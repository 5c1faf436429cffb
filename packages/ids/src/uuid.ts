/*
 * Checks whether a value is a UUID in canonical text form and, in one function, of version 7. The
 * inspect functions return a rejection as a value, and `parseCanonicalUuid` hands the same result
 * to `valueOrThrow` for callers that want the plain string.
 */
import { IdErrorCode, type Inspection, rejected, valueOrThrow } from './id-errors';

export const UUID_LENGTH = 36;

/** Lower case, of any version, with a valid variant digit. */
export const CANONICAL_UUID_SOURCE = '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[89ab][0-9a-f]{3}-[0-9a-f]{12}';

const CANONICAL_UUID = new RegExp(`^${CANONICAL_UUID_SOURCE}$`);
/**
 * Counted from 0 in the 8-4-4-4-12 form: eight digits, a hyphen, four digits and a hyphen fill 0
 * to 13, so the version digit is at 14.
 */
const VERSION_INDEX = 14;

export function inspectCanonicalUuid(value: unknown): Inspection {
  if (typeof value !== 'string') {
    return rejected('Expected UUID to be a string', { code: IdErrorCode.INVALID_TYPE, received: value });
  }
  if (!CANONICAL_UUID.test(value)) {
    return rejected('Expected a canonical UUID', { code: IdErrorCode.INVALID_UUID, received: value });
  }
  return { ok: true, value };
}

export function inspectUuidV7(value: unknown): Inspection {
  const inspection = inspectCanonicalUuid(value);
  // A rejection from the canonical check passes through with its own code.
  if (!inspection.ok || inspection.value[VERSION_INDEX] === '7') return inspection;
  return rejected('Expected a canonical UUIDv7', {
    code: IdErrorCode.INVALID_UUID_VERSION,
    expectedVersion: 7,
    received: value,
  });
}

export function parseCanonicalUuid(value: unknown): string {
  return valueOrThrow(inspectCanonicalUuid(value));
}
