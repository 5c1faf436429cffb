/*
 * Answers a read of the sign-in state from the stored credential, in the contract's envelope,
 * without asking the backend.
 */
import { ok } from '@ostral/contract/envelope';
import type { AuthResource } from '@ostral/contract/resources/auth';
import type { ResourceHandlers } from '../ipc/handlers';
import type { AuthProvider } from './auth-provider';

export function createAuthResource({
  authProvider,
}: {
  authProvider: Pick<AuthProvider, 'getAuthStatus'>;
}): ResourceHandlers<AuthResource> {
  return { get: async () => ok(await authProvider.getAuthStatus()) };
}
