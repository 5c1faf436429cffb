/*
 * Moves the window's shell between signed in and signed out by writing `auth` and `shellPhase` to
 * the app store around a workspace reconciliation. Entering passes through "reconciling_context"
 * to "ready"; a failure on the way is reported, ends in the signed-out shell and is thrown on to
 * the caller. Concurrent callers share one run through a module-level promise.
 */
import { resource } from '../../bridge-client/requests';
import { isSignedOutStep } from '../../routes/onboarding-routes';
import { useDataStore } from '../data/data-state';
import { dataStore } from '../data/data-store';
import { workspaceStore } from '../workspace/workspace-store';
import { reportAppFailure, setAuth, useAppStore } from './app-store';
import { enforceRouteGuard } from './route-guard';

export class ShellStartupError extends Error {
  override readonly name = 'ShellStartupError';

  constructor(
    readonly code: 'not_authenticated' | 'missing_workspace_context' | 'workspace_reconciliation_failed',
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

const ERROR_TYPES = {
  not_authenticated: 'authenticated_shell_without_auth',
  missing_workspace_context: 'authenticated_shell_without_workspace',
  workspace_reconciliation_failed: 'workspace_reconciliation_failed',
};

let reconciliation: Promise<void> | undefined;

export async function transitionToUnauthenticatedShell({ closeResetDialog = true } = {}): Promise<void> {
  // Comes before the wait, so the account's cached data is gone while the main process is still
  // answering.
  dataStore.clearAuthenticatedData();
  try {
    await workspaceStore.reconcileFromMain({ hydrateSessions: false });
  } finally {
    // Whatever the main process answers, a signed-out window must not go on showing the account's screens.
    useAppStore.setState({
      auth: { status: 'unauthenticated' },
      shellPhase: 'unauthenticated',
      ...(closeResetDialog && { resetDialogOpen: false }),
    });
    // Called directly, so the redirect does not depend on the route guard's watchers having been
    // started.
    enforceRouteGuard();
  }
}

async function enterAuthenticatedShell(): Promise<void> {
  const status = await resource('auth', 'get');
  if (!status.authenticated) {
    const message = 'Authenticated shell reconciliation started without an authenticated auth status';
    throw new ShellStartupError('not_authenticated', message);
  }
  setAuth(status);
  // The route guard does nothing in this phase, so it sends the window nowhere until the workspace
  // is known.
  useAppStore.setState({ shellPhase: 'reconciling_context' });
  const { workspaceId } = await workspaceStore.reconcileFromMain();
  if (!workspaceId) {
    const message = 'Authenticated shell reconciliation completed without a workspace context';
    throw new ShellStartupError('missing_workspace_context', message);
  }
  useAppStore.setState({ shellPhase: 'ready' });
  dataStore.refetchAccountData();
}

async function fallBackToSignIn(cause: unknown): Promise<never> {
  const message = 'Authenticated shell reconciliation failed while syncing window context';
  // An error that already has a code is kept. Anything else becomes the `cause` of a new one, from
  // which start-up takes the reason it shows the user.
  const error =
    cause instanceof ShellStartupError
      ? cause
      : new ShellStartupError('workspace_reconciliation_failed', message, { cause });
  reportAppFailure(
    '[AppStore] Authenticated shell reconciliation failed',
    'auth_shell_reconciliation',
    cause,
    {
      'error.type': ERROR_TYPES[error.code],
    },
  );
  await transitionToUnauthenticatedShell();
  throw error;
}

/** At most one runs; a second caller waits for it. After a failure the shell is signed out. */
export async function ensureAuthenticatedShellReady(): Promise<void> {
  const { shellPhase, auth } = useAppStore.getState();
  if (shellPhase === 'ready' && auth.status === 'authenticated') return;
  // The shared promise includes the fallback, so waiting callers are rejected with the same error.
  // It is cleared once settled, which lets a later call try again.
  reconciliation ??= enterAuthenticatedShell()
    .catch(fallBackToSignIn)
    .finally(() => {
      reconciliation = undefined;
    });
  await reconciliation;
}

export async function completeLoginTransition(): Promise<void> {
  await dataStore.invalidate('config');
  const step = useDataStore.getState().config?.onboardingStep;
  // A step of the signed-out screens would no longer fit, so it becomes "persona". The second
  // refetch lets the guard at the end see that.
  if (step && isSignedOutStep(step)) {
    await resource('config', 'update', { key: 'onboardingStep', value: 'persona' });
    await dataStore.invalidate('config');
  }
  await ensureAuthenticatedShellReady();
  enforceRouteGuard();
}
