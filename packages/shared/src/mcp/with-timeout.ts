import { withDeadline } from '@ostral/core/async/with-deadline';

/** Fails with `timeoutError` when `ms` pass first. The operation is abandoned, not cancelled. */
export async function withTimeout<T>(
  operation: Promise<T>,
  ms: number,
  timeoutError: (ms: number) => Error,
): Promise<T> {
  const finished = await withDeadline(
    operation.then((value) => ({ value })),
    ms,
  );
  if (!finished) throw timeoutError(ms);
  return finished.value;
}
