import { fail, ok } from '@ostral/contract/envelope';
import { getFeatureCapabilityEnabled } from '@ostral/shared/config/feature-gates';
import type { Handler } from '../../ipc/handlers';

export const TASKS_DISABLED_MESSAGE = 'Tasks alpha is disabled';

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
