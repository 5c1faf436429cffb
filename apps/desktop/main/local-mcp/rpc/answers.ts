import { fail, type IpcFailure, type IpcRecovery } from '@ostral/contract/envelope';
import type { z } from 'zod';
import { failureMessage } from '../../ipc/failure-message';
import type { Handler } from '../../ipc/handlers';
import type { ChangeFailure } from '../changes/open-target';
import { categoryForLocalMcpPatchError, recoveryForLocalMcpPatchError } from '../failure-mapping';

export const RETRY: IpcRecovery = { kind: 'retry' };

/** Whatever the work throws is answered as something to try again. */
export function guarded<Result>(fallback: string, run: Handler<unknown, Result>): Handler<unknown, Result> {
  return (params) =>
    run(params).catch((error: unknown) => fail('internal', failureMessage(error, fallback), RETRY));
}

interface MethodAnswers {
  /** For parameters that fail the schema without saying why. */
  invalid: string;
  invalidRecovery?: IpcRecovery;
  /** For a thrown value that is no error. */
  failed: string;
}

export function validated<Params, Result>(
  schema: z.ZodType<Params>,
  { invalid, invalidRecovery, failed }: MethodAnswers,
  run: Handler<Params, Result>,
): Handler<unknown, Result> {
  return guarded(failed, async (params) => {
    const parsed = schema.safeParse(params);
    return parsed.success
      ? run(parsed.data)
      : fail('input_invalid', parsed.error.issues[0]?.message ?? invalid, invalidRecovery);
  });
}

export function messageWithDetail({ message, detail }: { message: string; detail?: string }): string {
  return detail ? `${message} (${detail})` : message;
}

/** The answer to a refused change or check. */
export function refusal({ error, message }: ChangeFailure): IpcFailure {
  return fail(categoryForLocalMcpPatchError(error), message, recoveryForLocalMcpPatchError(error));
}
