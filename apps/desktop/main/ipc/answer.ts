import { fail, type IpcRecovery, type IpcResponse, ok } from '@ostral/contract/envelope';
import { failureMessage } from './failure-message';

export const RETRY: IpcRecovery = { kind: 'retry' };

/** The work's result, or its failure as an internal error. Parse parameters outside, so that the router refuses them. */
export async function answer<Result>(
  fallback: string,
  work: () => Result | Promise<Result>,
  recovery?: IpcRecovery,
): Promise<IpcResponse<Result>> {
  try {
    return ok(await work());
  } catch (error) {
    return fail('internal', failureMessage(error, fallback), recovery);
  }
}

/** The same for work that has nothing to tell. */
export function answerNull(
  fallback: string,
  work: () => unknown,
  recovery?: IpcRecovery,
): Promise<IpcResponse<null>> {
  return answer(
    fallback,
    async () => {
      await work();
      return null;
    },
    recovery,
  );
}
