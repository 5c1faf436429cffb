/**
 * Gives the outcome of session file work one shape, told apart by `ok`: a success has its data
 * beside it, a failure a code and perhaps a message. unwrapSessionFile turns a failure into an
 * exception, such as "Failed to open: file_missing".
 */
export interface SessionFileFailure {
  ok: false;
  error:
    | 'invalid_ref'
    | 'access_denied'
    | 'file_missing'
    | 'unsupported_type'
    | 'read_failed'
    | 'write_failed';
  message?: string;
}

export type SessionFileResult<Data> = ({ ok: true } & Data) | SessionFileFailure;

export function sessionFileFailure(error: SessionFileFailure['error'], message?: string): SessionFileFailure {
  return { ok: false, error, ...(message && { message }) };
}

/** For callers that report by throwing. `action` completes "Failed to …". */
export function unwrapSessionFile<Success extends { ok: true }>(
  action: string,
  result: Success | SessionFileFailure,
): Success {
  if (result.ok) return result;
  throw new Error([`Failed to ${action}`, result.error, result.message].filter(Boolean).join(': '));
}
