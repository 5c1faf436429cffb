import { fail, type IpcResponse, ok } from '@ostral/contract/envelope';
import { ipcLog } from '@ostral/shared/logging/logger';
import { failureMessage } from './failure-message';
import { RETRY, RETRY_LATER, Refusal } from './refusal';

/** How a failure is answered that does not say so itself. */
const FAILURES = {
  final: { category: 'internal', recovery: undefined },
  retry: { category: 'internal', recovery: RETRY },
  unavailable: { category: 'provider_unavailable', recovery: RETRY_LATER },
} as const;

/**
 * The work's result, or what it threw: a `Refusal` as it says, anything else as `failure` says. `fallback` heads the log
 * line, and stands in for a thrown value without a message.
 */
export async function answer<Result>(
  fallback: string,
  failure: keyof typeof FAILURES,
  work: () => Result | Promise<Result>,
): Promise<IpcResponse<Result>> {
  try {
    return ok(await work());
  } catch (error) {
    ipcLog.warn(`${fallback}:`, error);
    if (error instanceof Refusal) return error.response;
    const { category, recovery } = FAILURES[failure];
    return fail(category, failureMessage(error, fallback), recovery);
  }
}
