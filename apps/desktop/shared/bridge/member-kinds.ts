/*
 * Builds the members from which the page bridge is assembled. Each factory returns a kind and a
 * `bind` that, given a transport, yields the function a page calls. Requests, messages and
 * subscriptions look up their own channel by key, while the RPC variants share the `IPC` channel
 * and differ only in how they turn the response envelope into an answer. Argument and result types
 * come from the signature tables, since the transport itself deals in `unknown`.
 */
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
import type { ParamsArgs, ParamsOf, ResultOf } from '../operation';
import type { RpcMethods } from '../rpc-methods';
import type { PageTransport, Unsubscribe } from './transport';

/** How a member answers: later, not at all, through a callback, or at once from inside the bridge. */
export type MemberKind = 'call' | 'message' | 'subscription' | 'local';

/**
 * Holds no transport itself, so one member can be bound to several, as the tests do with mocks.
 */
export interface Member<Fn> {
  kind: MemberKind;
  bind(transport: PageTransport): Fn;
}

type RpcMethod = keyof RpcMethods;
type Params<Method extends RpcMethod> = ParamsOf<RpcMethods[Method]>;

/** A member that names parameters takes them as its arguments, in that order. Any other takes the whole record. */
type Args<Method extends RpcMethod, Names extends readonly unknown[]> = Names extends readonly []
  ? ParamsArgs<RpcMethods[Method]>
  : NamedArgs<Params<Method>, Names>;

/**
 * Takes one name at a time and looks up its type. A field that may be undefined becomes an
 * optional argument: for `slug: string` and `note?: string`, the names `slug, note` give `(slug:
 * string, note?: string)`.
 */
type NamedArgs<Fields, Names extends readonly unknown[]> = Names extends readonly [
  infer Name extends keyof Fields,
  ...infer Rest,
]
  ? undefined extends Fields[Name]
    ? [value?: Fields[Name], ...rest: NamedArgs<Fields, Rest>]
    : [value: Fields[Name], ...rest: NamedArgs<Fields, Rest>]
  : [];

export function request<Key extends RequestKey>(
  key: Key,
): Member<(...args: RequestArgs<Key>) => Promise<RequestResult<Key>>> {
  return {
    kind: 'call',
    // The cast is unchecked: the result is what the signature table promises, not what was
    // verified here.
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
    // The payload travels as an array and is spread, so the callback receives separate arguments.
    // The returned function ends the subscription.
    bind: (transport) => (callback) =>
      transport.subscribe(IPC_CHANNELS[key], (payload) => callback(...(payload as EventPayload<Key>))),
  };
}

/** Answers the whole envelope, also a failed one. */
export function rpcEnvelope<Method extends RpcMethod, const Names extends Array<keyof Params<Method>>>(
  method: Method,
  ...names: Names
) {
  return rpcMember(method, names, (response) => response);
}

/** Answers the envelope's data, and fails with its message. */
export function rpc<Method extends RpcMethod, const Names extends Array<keyof Params<Method>>>(
  method: Method,
  ...names: Names
) {
  return rpcMember(method, names, (response) => {
    if (response.ok) return response.data;
    // `||` also replaces an empty message, so the error always has a text, such as `RPC
    // teamMemory.list failed`.
    throw new Error(response.error.message || `RPC ${method} failed`);
  });
}

/** Answers nothing once the main process has answered, whatever the envelope says. */
export function rpcFire<Method extends RpcMethod, const Names extends Array<keyof Params<Method>>>(
  method: Method,
  ...names: Names
) {
  // Only the envelope is ignored. If the transport's request rejects, this promise rejects too.
  return rpcMember(method, names, () => undefined);
}

/**
 * Reads at each call rather than at binding, and answers without a promise.
 */
export function local<Value>(read: (transport: PageTransport) => Value): Member<() => Value> {
  return { kind: 'local', bind: (transport) => () => read(transport) };
}

function rpcMember<Method extends RpcMethod, Names extends Array<keyof Params<Method>>, Answer>(
  method: Method,
  names: Names,
  toAnswer: (response: IpcResponse<ResultOf<RpcMethods[Method]>>) => Answer,
): Member<(...args: Args<Method, Names>) => Promise<Answer>> {
  return {
    kind: 'call',
    bind:
      (transport) =>
      async (...args: readonly unknown[]) => {
        // Pairs names with arguments by position: `slug` called with `'plans'` gives `{ slug:
        // 'plans' }`. An omitted argument leaves its key with the value undefined.
        const named = Object.fromEntries(names.map((name, index) => [name, args[index]]));
        // Without names the first argument is the whole record, and a call without arguments sends
        // `{}`.
        const params = names.length > 0 ? named : (args[0] ?? {});
        const response = await transport.request(IPC_CHANNELS.IPC, [{ type: 'rpc', method, params }]);
        return toAnswer(response as IpcResponse<ResultOf<RpcMethods[Method]>>);
      },
  };
}
