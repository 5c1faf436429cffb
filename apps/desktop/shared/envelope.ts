/**
 * Shapes the messages between a page and its host. A request names either a method or a resource
 * with an operation, told apart by `type`; a response is told apart by `ok`, so a caller has to
 * test it before TypeScript lets it read `data` or `error`. The two helpers build the two kinds of
 * response.
 */
export type IpcErrorCategory =
  | 'input_invalid'
  | 'internal'
  | 'resource_not_found'
  | 'provider_unavailable'
  | 'permission_denied'
  | 'conflict'
  | 'auth_expired';

/** What the caller may do next. `action` is the label of a step the user has to take first. */
export type IpcRecovery =
  { kind: 'terminal' } | { kind: 'retry'; backoff?: boolean } | { kind: 'action'; action: string };

export interface IpcError {
  category: IpcErrorCategory;
  /** Pages show this as it stands. */
  message: string;
  recovery: IpcRecovery;
}

export interface IpcSuccess<Data> {
  ok: true;
  data: Data;
}

export interface IpcFailure {
  ok: false;
  error: IpcError;
}

export type IpcResponse<Data = unknown> = IpcSuccess<Data> | IpcFailure;

export interface RpcRequest {
  type: 'rpc';
  method: string;
  params?: unknown;
  traceparent?: string;
}

export interface ResourceRequest {
  type: 'resource';
  resource: string;
  op: string;
  params?: unknown;
  traceparent?: string;
}

export type IpcRequest = RpcRequest | ResourceRequest;

export function ok(): IpcSuccess<undefined>;
export function ok<Data>(data: Data): IpcSuccess<Data>;
/**
 * Without an argument the answer still has a `data` key, holding undefined; JSON would drop that
 * key.
 */
export function ok(data?: unknown): IpcSuccess<unknown> {
  return { ok: true, data };
}

/**
 * A failure that may be retried has to say so, as in `fail('conflict', text, { kind: 'retry' })`,
 * since leaving out the recovery makes it terminal.
 */
export function fail(
  category: IpcErrorCategory,
  message: string,
  recovery: IpcRecovery = { kind: 'terminal' },
): IpcFailure {
  return { ok: false, error: { category, message, recovery } };
}
