import type { AuthStatus } from '@ostral/core/account/auth-status';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { tempDir } from '@ostral/testkit/temp-dir';
import { onTestFinished, vi } from 'vitest';
import { createBackendFetch } from '../backend/backend-fetch';
import { AuthProvider } from './auth-provider';

/** The main process's side of the account, signed out, in a configuration folder of its own. No window and no session is open. */
export function createAccount(backendUrl: string) {
  vi.stubEnv('OSTRAL_CONFIG_DIR', tempDir());
  onTestFinished(() => void vi.unstubAllEnvs());
  const credentialManager = getCredentialManager();
  const statuses: AuthStatus[] = [];
  const authProvider = new AuthProvider({
    credentialManager,
    backendUrl,
    broadcastAuthChanged: (status) => statuses.push(status),
    broadcastInvalidation: () => {},
  });
  return {
    credentialManager,
    authProvider,
    statuses,
    backendFetch: createBackendFetch(authProvider, backendUrl),
    sessionManager: {
      invalidateUserScopedCaches: vi.fn(),
      reloadSessions: vi.fn(),
      invalidateAgentsForConnection: vi.fn(),
      destroyManagedAgents: vi.fn(),
      clearAuthFlowRuntime: vi.fn(),
    },
    workspaceContextController: { reconcileInvalidWindowContexts: vi.fn() },
    broadcastInvalidation: vi.fn(),
  };
}

/** An account that is signed in to the real local backend. */
export async function startSignedInAccount() {
  const backend = await startSignedInBackend();
  const account = createAccount(backend.url);
  const { access_token: jwt, refresh_token: refreshToken } = backend.tokens;
  await account.authProvider.storeCredentials({ jwt, refreshToken, email: backend.account.email });
  return { backend, ...account };
}
