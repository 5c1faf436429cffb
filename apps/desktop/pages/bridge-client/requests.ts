import type { IpcRequest, IpcResponse } from '@ostral/contract/envelope';
import type { ParamsArgs, ResultOf } from '@ostral/contract/operation';
import type { ResourceOperations } from '@ostral/contract/resource-operations';
import type { RpcMethods } from '@ostral/contract/rpc-methods';
import { IpcCallError } from './errors';
import { ipcClient } from './ipc-client';

export function ipcDataOr<Data, Fallback>(response: IpcResponse<Data>, fallback: Fallback): Data | Fallback {
  return response.ok ? response.data : fallback;
}

export function ipcDataOrThrow<Data>(response: IpcResponse<Data>): Data {
  if (!response.ok) throw new IpcCallError(response.error);
  return response.data;
}

/** The main process's handlers compile against the same contract, which is what vouches for `Data`. */
async function send<Data>(request: IpcRequest): Promise<IpcResponse<Data>> {
  return ipcClient.ipc({ ...request, params: request.params ?? {} }) as Promise<IpcResponse<Data>>;
}

/** Calls an RPC method and answers its envelope, for a caller that tells failures apart. */
export function rpcResponse<Method extends keyof RpcMethods>(
  method: Method,
  ...[params]: ParamsArgs<RpcMethods[Method]>
) {
  return send<ResultOf<RpcMethods[Method]>>({ type: 'rpc', method, params });
}

/** Calls an RPC method and answers its data. A failed envelope rejects with an `IpcCallError`. */
export async function rpc<Method extends keyof RpcMethods>(
  method: Method,
  ...args: ParamsArgs<RpcMethods[Method]>
): Promise<ResultOf<RpcMethods[Method]>> {
  return ipcDataOrThrow(await rpcResponse(method, ...args));
}

/** Runs a resource operation and answers its envelope, for a caller that tells failures apart. */
export function resourceResponse<
  Name extends keyof ResourceOperations,
  Op extends keyof ResourceOperations[Name] & string,
>(name: Name, op: Op, ...[params]: ParamsArgs<ResourceOperations[Name][Op]>) {
  return send<ResultOf<ResourceOperations[Name][Op]>>({ type: 'resource', resource: name, op, params });
}

/** Runs a resource operation and answers its data. A failed envelope rejects with an `IpcCallError`. */
export async function resource<
  Name extends keyof ResourceOperations,
  Op extends keyof ResourceOperations[Name] & string,
>(
  name: Name,
  op: Op,
  ...args: ParamsArgs<ResourceOperations[Name][Op]>
): Promise<ResultOf<ResourceOperations[Name][Op]>> {
  return ipcDataOrThrow(await resourceResponse(name, op, ...args));
}
