import { fail, type IpcErrorCategory, type IpcFailure, type IpcRecovery } from '@ostral/contract/envelope';

export const RETRY: IpcRecovery = { kind: 'retry' };
export const RETRY_LATER: IpcRecovery = { kind: 'retry', backoff: true };

/** Thrown where a failure has a category or a recovery of its own. Pages show its message. */
export class Refusal extends Error {
  readonly response: IpcFailure;

  constructor(category: IpcErrorCategory, message: string, recovery?: IpcRecovery) {
    super(message);
    this.response = fail(category, message, recovery);
  }
}
