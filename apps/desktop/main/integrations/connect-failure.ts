/*
 * Turns an error from the backend's connect request into the failure handed back for it. The same
 * classification also tells the connect flow whether to hold back the next attempts for a while.
 */
import { fail, type IpcFailure } from '@ostral/contract/envelope';
import type { BackendConnectError } from './connect-api';

/** A server that the user listed is theirs to mend, and so is the list. Trying later would not help. */
const USERS_TO_MEND = new Set(['connector_unusable', 'invalid_connectors']);

const TRANSIENT_BACKEND_CONNECT_CODES = new Set(['composio_temporarily_unavailable']);

export const TRANSIENT_CONNECT_FAILURE = fail(
  'provider_unavailable',
  'Connection service is temporarily unavailable. Try again in a moment.',
  { kind: 'retry', backoff: true },
);

export function classifyBackendConnectError({ code = '' }: BackendConnectError): 'transient' | 'permanent' {
  return TRANSIENT_BACKEND_CONNECT_CODES.has(code) ? 'transient' : 'permanent';
}

export function mapBackendConnectError(error: BackendConnectError): IpcFailure {
  if (classifyBackendConnectError(error) === 'transient') return TRANSIENT_CONNECT_FAILURE;
  // Both conditions must hold: `connector_unusable` without a detail, or a detail under another
  // code, falls through to the general message below.
  if (USERS_TO_MEND.has(error.code ?? '') && error.detail) return fail('internal', error.detail);
  return fail('internal', 'Could not start the connection. Please try again later.');
}
