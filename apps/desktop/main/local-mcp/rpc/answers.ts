import { fail, type IpcErrorCategory, type IpcFailure, type IpcRecovery } from '@ostral/contract/envelope';
import type { LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import type { z } from 'zod';
import type { Handler } from '../../ipc/handlers';

export const RETRY: IpcRecovery = { kind: 'retry' };

/** Whatever the work throws is answered as something to try again. */
export function guarded<Result>(fallback: string, run: Handler<unknown, Result>): Handler<unknown, Result> {
  return (params) =>
    run(params).catch((error: unknown) =>
      fail('internal', error instanceof Error ? error.message : fallback, RETRY),
    );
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

/** The failure codes that are not the caller's mistake. */
const ANSWERS: Partial<Record<string, [IpcErrorCategory, IpcRecovery?]>> = {
  workspace_not_found: ['resource_not_found'],
  target_unavailable: ['resource_not_found'],
  target_invalid_json: ['conflict', RETRY],
  conflict: ['conflict', RETRY],
  status_mismatch: ['conflict', RETRY],
  credential_store_unavailable: ['conflict', RETRY],
  authorization_failed: ['internal', RETRY],
};

interface Described {
  message: string;
  detail?: string;
}

export function messageWithDetail({ message, detail }: Described): string {
  return detail ? `${message} (${detail})` : message;
}

export function refusal(failure: Described & { error: string }): IpcFailure {
  const [category, recovery] = ANSWERS[failure.error] ?? ['input_invalid'];
  return fail(category, messageWithDetail(failure), recovery);
}

/** The change was written, and the server does not work yet. */
export function verificationFailure(lead: string, { status, diagnostic }: LocalMcpServerStatus): IpcFailure {
  return fail('conflict', `${lead} ${status}${diagnostic?.message ? `: ${diagnostic.message}` : '.'}`, RETRY);
}
