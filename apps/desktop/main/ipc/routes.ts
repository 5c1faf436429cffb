import type { ResourceOperations } from '@ostral/contract/resource-operations';
import type { RpcMethods } from '@ostral/contract/rpc-methods';
import type { Handler, Handlers, ReadinessKey, ResourceHandlers } from './handlers';

/** A handler that may name the start-up stages which must be reached before it runs. */
export type Route<Params> = Handler<Params, unknown> & { readiness?: readonly ReadinessKey[] };

/** A method may be left out only where a feature gate or the build decides whether it exists. */
export type RpcRegistry<Optional extends keyof RpcMethods = never> = Handlers<Omit<RpcMethods, Optional>> &
  Partial<Handlers<Pick<RpcMethods, Optional>>>;

export type ResourceRegistry = {
  [Name in keyof ResourceOperations]: ResourceHandlers<ResourceOperations[Name]>;
};

/** The same RPC family or resource, with the named operations (by default all) waiting for `keys`. */
export function requireReadiness<Table extends Record<keyof Table, Route<never>>>(
  table: Table,
  keys: readonly ReadinessKey[],
  names?: ReadonlyArray<keyof Table & string>,
): Table {
  const chosen = names && new Set<string>(names);
  const gated = Object.entries<Route<never>>(table)
    .filter(([name]) => chosen?.has(name) ?? true)
    .map(([name, handler]) => [name, Object.assign((params: never) => handler(params), { readiness: keys })]);
  return { ...table, ...Object.fromEntries(gated) };
}
