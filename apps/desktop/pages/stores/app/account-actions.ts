/*
 * Connects sign-in, sign-out and the resets in the main process with the app store and the shell's
 * transitions. `initAuth` loads the debug mode and the credential health, then listens; each
 * pushed status goes through `onAuthChanged`, which moves the shell to its signed-out state or
 * records the sign-in and finishes a waiting login. Components read the result through the hooks
 * at the end.
 */
import type { AuthStatus } from '@ostral/core/account/auth-status';
import { ipcClient } from '../../bridge-client/ipc-client';
import { rpc } from '../../bridge-client/requests';
import { useLocation } from '../../routes/navigation';
import { sessionSwitchTracker } from '../../telemetry/session-switch-tracker';
import { appToast } from '../../ui/app-toast';
import { toastFailure } from '../../ui/toast-failure';
import type { Unsubscribe } from '../subscriptions';
import { reportAppFailure, setAuth, useAppStore } from './app-store';
import { completeLoginTransition, transitionToUnauthenticatedShell } from './shell-transitions';

/** Signs out and deletes nothing else. When that fails the token is still stored, so the shell stays as it is. */
export async function logout(): Promise<void> {
  try {
    await rpc('auth.logout');
    await transitionToUnauthenticatedShell();
  } catch (error) {
    reportAppFailure('[AppStore] Logout RPC failed', 'logout', error);
    toastFailure('Failed to sign out', error);
  }
}

/** Deletes what the reset dialog lists, and ends the application. Only that dialog's confirmation may call this. */
export async function executeReset(): Promise<void> {
  try {
    // Has to come before `resetApp`, which ends the application.
    localStorage.clear();
    await ipcClient.resetApp();
  } catch (error) {
    reportAppFailure('[AppStore] Reset failed', 'reset', error);
    toastFailure('Failed to reset the app', error);
  }
}

/** For a credential store that cannot be read. Rejects, having changed nothing, when the main process refuses. */
export async function resetCredentialStore(): Promise<void> {
  // Stands outside any catch, so that a refusal reaches the caller before the store or the shell
  // is touched.
  await rpc('auth.reset-credentials');
  useAppStore.setState({ credentialHealthIssues: [] });
  // The credentials are gone by now, so a failed transition is only reported and the message below
  // still appears.
  await transitionToUnauthenticatedShell({ closeResetDialog: false }).catch((error: unknown) =>
    reportAppFailure(
      '[AppStore] Credential store reset succeeded but navigation failed',
      'resetCredentialStore.navigate',
      error,
    ),
  );
  appToast.success('Stored credentials cleared. Sign in again.');
}

/**
 * Runs in the background. When the check itself fails, the issues found earlier stay in the store.
 */
function checkCredentialHealth(): void {
  ipcClient.getCredentialHealth().then(
    ({ healthy, issues }) => useAppStore.setState({ credentialHealthIssues: healthy ? [] : issues }),
    (error: unknown) => console.warn('[AppStore] Credential health check failed:', error),
  );
}

async function onAuthChanged(status: AuthStatus): Promise<void> {
  // Returned, so that a failed transition reaches the catch in `initAuth`.
  if (!status.authenticated) return transitionToUnauthenticatedShell();
  setAuth(status);
  // Until now a managed default connection had no credentials.
  checkCredentialHealth();
  const { shellPhase } = useAppStore.getState();
  // A login is waiting if the shell is signed out, or if it is ready with `/login` open. A ready
  // shell on another page, such as settings, stays where it is.
  const awaitsSignIn =
    shellPhase === 'unauthenticated' ||
    (shellPhase === 'ready' && useLocation.getState().pathname === '/login');
  if (awaitsSignIn)
    await completeLoginTransition().catch((error: unknown) =>
      toastFailure('Could not finish signing in', error),
    );
}

export function initAuth(): Unsubscribe {
  // Not awaited, so the subscription below starts within this same call.
  ipcClient.isDebugMode().then(
    (debugMode) => {
      useAppStore.setState({ debugMode });
      sessionSwitchTracker.init(debugMode);
    },
    (error: unknown) => console.warn('[AppStore] Failed to load debug mode:', error),
  );
  checkCredentialHealth();
  return ipcClient.onAuthChanged((status) => {
    onAuthChanged(status).catch((error: unknown) =>
      reportAppFailure('[AppStore] Sign-in change failed', 'initAuth', error),
    );
  });
}

export function useAuthState() {
  const auth = useAppStore((state) => state.auth);
  return {
    ...auth,
    isAuthenticated: auth.status === 'authenticated',
    isLoading: auth.status === 'loading',
    logout,
  };
}

export function useCredentialHealthIssues() {
  return useAppStore((state) => state.credentialHealthIssues);
}
