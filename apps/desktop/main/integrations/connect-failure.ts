import { fail, type IpcFailure } from '@ostral/contract/envelope';
import type { BackendConnectError } from './connect-api';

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
  // A server that the user listed is theirs to mend, and trying later would not help.
  if (error.code === 'connector_unusable' && error.detail) return fail('internal', error.detail);
  return fail('internal', 'Could not start the connection. Please try again later.');
}
