/*
 * Turns each read of a proxy property into a fresh lookup on `window.ostral`. Functions come back
 * wrapped, so that a failure carries the member's name, and `ipc` requests also pass through a
 * trace span.
 */
import type { PageBridge } from '@ostral/contract/bridge/page-bridge';
import type { IpcRequest } from '@ostral/contract/envelope';
import { BridgeCallError } from './errors';
import { traceRequest } from './trace-request';

export function isBridgeAvailable(): boolean {
  return typeof window !== 'undefined' && Boolean(window.ostral);
}

function callMember(name: string, call: () => unknown): unknown {
  const fail = (cause: unknown): never => {
    throw new BridgeCallError(name, cause);
  };
  try {
    const result = call();
    // A rejection does not reach the `catch` below, because the promise is returned without being
    // awaited, so it needs its own handler.
    return result instanceof Promise ? result.catch(fail) : result;
  } catch (cause) {
    return fail(cause);
  }
}

function readMember(name: string): unknown {
  if (!isBridgeAvailable()) throw new Error('The bridge is unavailable in this page context');
  const bridge = window.ostral;
  if (name === 'ipc')
    return (request: IpcRequest) =>
      callMember(name, () => traceRequest(request, (traced) => bridge.ipc(traced)));
  const member: unknown = Reflect.get(bridge, name);
  if (typeof member !== 'function') return member;
  // The bridge is passed as the receiver, so a member that uses `this` still works.
  return (...args: unknown[]) => callMember(name, () => Reflect.apply(member, bridge, args));
}

/** The page's only way to the bridge. It looks the bridge up at every read and wraps whatever a call throws. */
export const ipcClient = new Proxy({} as PageBridge, {
  get: (_target, name) => (typeof name === 'string' ? readMember(name) : undefined),
});
