import type { IpcError } from '@ostral/contract/envelope';
import { isRecord } from '@ostral/core/json/is-record';

/** A bridge member threw, or its promise rejected. */
export class BridgeCallError extends Error {
  override readonly name = 'BridgeCallError';

  constructor(
    readonly method: string,
    cause: unknown,
  ) {
    super(`ostral.${method} failed`, { cause });
  }
}

/** The main process answered with a failed envelope. */
export class IpcCallError extends Error {
  override readonly name = 'IpcCallError';

  constructor(readonly ipcError: IpcError) {
    super(ipcError.message);
  }
}

export function isBridgeCallMessage(message: string): boolean {
  return /^ostral\.\w+ failed$/i.test(message);
}

/** All that the main process's `fetch` says of a server that it cannot reach. */
const UNREACHABLE = 'fetch failed';

/** What to tell the user about anything thrown; empty when it says nothing. */
export function getUserErrorMessage(error: unknown): string {
  if (typeof error === 'string') return error;
  if (error instanceof Error && error.message === UNREACHABLE)
    return "Couldn't reach the server. Please try again.";
  if (error instanceof Error)
    return (isBridgeCallMessage(error.message) && getUserErrorMessage(error.cause)) || error.message;
  return isRecord(error) && typeof error.message === 'string' ? error.message : '';
}
