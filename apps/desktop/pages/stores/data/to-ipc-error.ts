import type { IpcError } from '@ostral/contract/envelope';
import { getUserErrorMessage, IpcCallError } from '../../bridge-client/errors';

/** Gives a refusal by the bridge the form of a failed envelope, so that a screen has one kind of error to show. */
export function toIpcError(thrown: unknown): IpcError {
  if (thrown instanceof IpcCallError) return thrown.ipcError;
  return { category: 'internal', message: getUserErrorMessage(thrown), recovery: { kind: 'retry' } };
}
