import type { z } from 'zod';

export const IdErrorCode = {
  INVALID_TYPE: 'id.invalid_type',
  INVALID_PREFIX: 'id.invalid_prefix',
  MISSING_UUID: 'id.missing_uuid',
  INVALID_UUID: 'id.invalid_uuid',
  INVALID_UUID_VERSION: 'id.invalid_uuid_version',
} as const;

export type IdErrorCode = (typeof IdErrorCode)[keyof typeof IdErrorCode];

interface IdParseDetails {
  code: IdErrorCode;
  /** With its underscore. */
  expectedPrefix?: string;
  expectedVersion?: 7;
  /** The value that failed, or the part of it that did. */
  received?: unknown;
  /** Present when the error comes from a validator. */
  issues?: z.ZodError['issues'];
}

export class IdParseError extends Error {
  override readonly name = 'IdParseError';

  constructor(
    message: string,
    readonly details: IdParseDetails,
  ) {
    super(message);
  }
}

/** A kind of id was defined wrongly. */
export class IdFactoryError extends Error {
  override readonly name = 'IdFactoryError';

  constructor(
    message: string,
    readonly details: { received: unknown },
  ) {
    super(message);
  }
}

export type Inspection<Value = string> = { ok: true; value: Value } | { ok: false; error: IdParseError };

export function rejected(message: string, details: IdParseDetails): Inspection<never> {
  return { ok: false, error: new IdParseError(message, details) };
}

export function valueOrThrow<Value>(inspection: Inspection<Value>): Value {
  if (!inspection.ok) throw inspection.error;
  return inspection.value;
}

export function addParseIssue(context: z.RefinementCtx, { message, details }: IdParseError): void {
  const { code, expectedPrefix, expectedVersion, received } = details;
  context.addIssue({
    code: 'custom',
    message,
    params: { idErrorCode: code, expectedPrefix, expectedVersion, received },
  });
}

/** Turns a validator's error back into the `IdParseError` behind its first issue. */
export function toIdParseError({ issues }: Pick<z.ZodError, 'issues'>): IdParseError {
  const [first] = issues;
  const { idErrorCode = IdErrorCode.INVALID_TYPE, ...params } =
    (first?.code === 'custom' && first.params) || {};
  return new IdParseError(first?.message || 'Invalid ID', { ...params, code: idErrorCode, issues });
}
