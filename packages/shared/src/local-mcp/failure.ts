/** An expected failure: `error` is for code, `message` is a sentence for the user. */
export interface Failure<Code extends string> {
  ok: false;
  error: Code;
  message: string;
}

export function failure<Code extends string>(error: Code, message: string): Failure<Code> {
  return { ok: false, error, message };
}
