/** An expected failure is returned as one of these. Only faults are thrown. */
export type Result<Value, Failure> = { ok: true; value: Value } | { ok: false; error: Failure };

export function ok<Value>(value: Value): { ok: true; value: Value } {
  return { ok: true, value };
}

export function err<const Failure>(error: Failure): { ok: false; error: Failure } {
  return { ok: false, error };
}
