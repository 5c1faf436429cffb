/*
 * Wraps each call in a request envelope and has the page itself send it over its `ostral` bridge.
 * The contract's types tie the parameters and the result to the method or operation named. A
 * successful answer yields its data, and a failed one is thrown as a RefusedRequest with the
 * application's message.
 */
import type { IpcRequest, IpcResponse } from '@ostral/contract/envelope';
import type { ParamsOf, ResultOf } from '@ostral/contract/operation';
import type { ResourceOperations } from '@ostral/contract/resource-operations';
import type { RpcMethods } from '@ostral/contract/rpc-methods';
import type { Page } from '@playwright/test';

/** A request that the application answered with a failure. */
export class RefusedRequest extends Error {}

/** Sends a page's requests from outside it, typed by the contract. */
export class BridgeClient {
  constructor(readonly page: Page) {}

  rpc<Method extends keyof RpcMethods>(method: Method, params: ParamsOf<RpcMethods[Method]>) {
    return this.send<ResultOf<RpcMethods[Method]>>({ type: 'rpc', method, params });
  }

  resource<Name extends keyof ResourceOperations, Op extends keyof ResourceOperations[Name] & string>(
    resource: Name,
    op: Op,
    params: ParamsOf<ResourceOperations[Name][Op]>,
  ) {
    return this.send<ResultOf<ResourceOperations[Name][Op]>>({ type: 'resource', resource, op, params });
  }

  private async send<Result>(request: IpcRequest): Promise<Result> {
    // The function runs inside the page and sees nothing of this scope, so the request goes along
    // as its argument.
    const answer = await this.page.evaluate<IpcResponse<Result>, IpcRequest>(
      (sent) => Reflect.get(globalThis, 'ostral').ipc(sent),
      request,
    );
    if (!answer.ok) throw new RefusedRequest(answer.error.message);
    return answer.data;
  }
}
