import type {
  EventKey,
  EventPayload,
  MessageArgs,
  MessageKey,
  RequestArgs,
  RequestKey,
  RequestResult,
} from '../channel-signatures';
import { IPC_CHANNELS } from '../channels';
import type { IpcResponse } from '../envelope';
import type { ParamsOf, ResultOf } from '../operation';
import type { RpcMethods } from '../rpc-methods';
import type { PageTransport, Unsubscribe } from './transport';

/** How a member answers: later, not at all, through a callback, or at once from inside the bridge. */
export type MemberKind = 'call' | 'message' | 'subscription' | 'local';

export interface Member<Fn> {
  kind: MemberKind;
  bind(transport: PageTransport): Fn;
}

type RpcMethod = keyof RpcMethods;
type RpcResult<Method extends RpcMethod> = ResultOf<RpcMethods[Method]>;

/** Builds the parameters from the member's arguments. Only a method that needs none may leave it out. */
type ParamsBuilder<Method extends RpcMethod, Args extends unknown[]> =
  NeedsParams<ParamsOf<RpcMethods[Method]>> extends true
    ? [toParams: (...args: Args) => ParamsOf<RpcMethods[Method]>]
    : [toParams?: (...args: Args) => ParamsOf<RpcMethods[Method]>];

type NeedsParams<Params> = undefined extends Params
  ? false
  : Record<never, never> extends Params
    ? false
    : true;

export function request<Key extends RequestKey>(
  key: Key,
): Member<(...args: RequestArgs<Key>) => Promise<RequestResult<Key>>> {
  return {
    kind: 'call',
    bind:
      (transport) =>
      (...args) =>
        transport.request(IPC_CHANNELS[key], args) as Promise<RequestResult<Key>>,
  };
}

export function message<Key extends MessageKey>(key: Key): Member<(...args: MessageArgs<Key>) => void> {
  return {
    kind: 'message',
    bind:
      (transport) =>
      (...args) =>
        transport.send(IPC_CHANNELS[key], args),
  };
}

export function subscription<Key extends EventKey>(
  key: Key,
): Member<(callback: (...payload: EventPayload<Key>) => void) => Unsubscribe> {
  return {
    kind: 'subscription',
    bind: (transport) => (callback) =>
      transport.subscribe(IPC_CHANNELS[key], (payload) => callback(...(payload as EventPayload<Key>))),
  };
}

/** Answers the whole envelope, also a failed one. */
export function rpcEnvelope<Method extends RpcMethod, Args extends unknown[] = []>(
  method: Method,
  ...[toParams]: ParamsBuilder<Method, Args>
): Member<(...args: Args) => Promise<IpcResponse<RpcResult<Method>>>> {
  return rpcMember(method, toParams, (response: IpcResponse<RpcResult<Method>>) => response);
}

/** Answers the envelope's data, and fails with its message. */
export function rpc<Method extends RpcMethod, Args extends unknown[] = []>(
  method: Method,
  ...[toParams]: ParamsBuilder<Method, Args>
): Member<(...args: Args) => Promise<RpcResult<Method>>> {
  return rpcMember(method, toParams, (response: IpcResponse<RpcResult<Method>>) => {
    if (response.ok) return response.data;
    throw new Error(response.error.message || `RPC ${method} failed`);
  });
}

/** Answers nothing once the main process has answered, whatever the envelope says. */
export function rpcFire<Method extends RpcMethod, Args extends unknown[] = []>(
  method: Method,
  ...[toParams]: ParamsBuilder<Method, Args>
): Member<(...args: Args) => Promise<void>> {
  return rpcMember(method, toParams, () => undefined);
}

export function local<Value>(read: (transport: PageTransport) => Value): Member<() => Value> {
  return { kind: 'local', bind: (transport) => () => read(transport) };
}

function rpcMember<Args extends unknown[], Data, Answer>(
  method: string,
  toParams: ((...args: Args) => unknown) | undefined,
  toAnswer: (response: IpcResponse<Data>) => Answer,
): Member<(...args: Args) => Promise<Answer>> {
  return {
    kind: 'call',
    bind:
      (transport) =>
      async (...args) => {
        const params = toParams?.(...args) ?? {};
        const response = await transport.request(IPC_CHANNELS.IPC, [{ type: 'rpc', method, params }]);
        return toAnswer(response as IpcResponse<Data>);
      },
  };
}
