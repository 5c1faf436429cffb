import { fail, type IpcFailure, type IpcRecovery, type IpcResponse, ok } from '@ostral/contract/envelope';
import { getFeatureCapabilityEnabled } from '@ostral/shared/config/feature-gates';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { failureMessage } from '../../ipc/failure-message';
import type { Handler } from '../../ipc/handlers';
import { BackendRefusal } from '../backend-answer';

export const TASKS_DISABLED_MESSAGE = 'Tasks alpha is disabled';

/** How an operation reports what it threw. `fallback` stands in for a thrown value without a message. */
export type FailureStyle = (error: unknown, fallback: string) => IpcFailure;

const describe = (error: unknown, fallback: string) =>
  error instanceof z.ZodError ? z.prettifyError(error) : failureMessage(error, fallback);

const internal =
  (recovery: IpcRecovery): FailureStyle =>
  (error, fallback) =>
    fail('internal', describe(error, fallback), recovery);

export const retryable = internal({ kind: 'retry' });
export const terminal = internal({ kind: 'terminal' });

export const unavailable: FailureStyle = (error, fallback) =>
  fail('provider_unavailable', describe(error, fallback), { kind: 'retry', backoff: true });

/** A backend that refuses a listing was reached, so there is no reason to back off. */
export const listFailure: FailureStyle = (error, fallback) =>
  (error instanceof BackendRefusal ? retryable : unavailable)(error, fallback);

/** Runs an operation, and logs and answers its failure in the given style. */
export async function answer<Data>(
  { name, style, fallback }: { name: string; style: FailureStyle; fallback: string },
  work: () => Promise<Data>,
): Promise<IpcResponse<Data>> {
  try {
    return ok(await work());
  } catch (error) {
    ipcLog.warn(`${name} failed`, error);
    return style(error, fallback);
  }
}

/** The gate is read at every call, and before the parameters. */
export function gated<Params, Result>(handler: Handler<Params, Result>): Handler<Params, Result> {
  return async (params) =>
    getFeatureCapabilityEnabled('tasks.home')
      ? handler(params)
      : fail('permission_denied', TASKS_DISABLED_MESSAGE);
}

/** While the gate is off, a list is empty rather than refused. */
export function gatedList<Params, Item>(handler: Handler<Params, Item[]>): Handler<Params, Item[]> {
  return async (params) => (getFeatureCapabilityEnabled('tasks.home') ? handler(params) : ok([]));
}
