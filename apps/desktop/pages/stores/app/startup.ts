import { sleep } from '@ostral/core/async/delay';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { ipcDataOr, resourceResponse, rpc } from '../../bridge-client/requests';
import { setAuth, useAppStore } from './app-store';
import {
  ensureAuthenticatedShellReady,
  ShellStartupError,
  transitionToUnauthenticatedShell,
} from './shell-transitions';

const SIGNED_OUT_TIMEOUT_MS = 8000;
const SIGNED_IN_TIMEOUT_MS = 15_000;
const RETRY_PAUSE_MS = SIGNED_IN_TIMEOUT_MS - SIGNED_OUT_TIMEOUT_MS;

/** The operation is not cancelled, and may still finish later. */
async function raceStartupTimeout(operation: Promise<void>, ms: number, step: string): Promise<void> {
  const finished = await withDeadline(
    operation.then(() => true),
    ms,
  );
  if (!finished) throw new Error(`${step} timed out after ${ms}ms`);
}

async function isSignInValid(): Promise<boolean> {
  try {
    return (await rpc('auth.validate')).success;
  } catch (error) {
    console.warn('[useStartupInit] Auth validation failed, treating as unauthenticated:', error);
    return false;
  }
}

async function runStartupSequence(): Promise<void> {
  // Asked at once, since a window shows nothing before it has both answers.
  const validation = isSignInValid();
  const status = ipcDataOr(await resourceResponse('auth', 'get'), { authenticated: false } as const);
  setAuth(status);
  if (status.authenticated && (await validation))
    await raceStartupTimeout(
      ensureAuthenticatedShellReady(),
      SIGNED_IN_TIMEOUT_MS,
      'ensureAuthenticatedShellReady',
    );
  else
    await raceStartupTimeout(transitionToUnauthenticatedShell(), SIGNED_OUT_TIMEOUT_MS, 'reconcileFromMain');
}

/** Moves the shell out of "booting". After two failed attempts it sets `initError`. */
export async function runStartupWithRetry(): Promise<void> {
  try {
    await runStartupSequence().catch(async (error: unknown) => {
      console.warn(`Startup IPC attempt 1 failed, retrying in ${RETRY_PAUSE_MS}ms:`, error);
      await sleep(RETRY_PAUSE_MS);
      await runStartupSequence();
    });
  } catch (error) {
    console.error('Startup IPC failed after retries:', error);
    // The cause, a missing agent engine for instance, is what the user can act on.
    const reason = error instanceof ShellStartupError ? (error.cause ?? error) : error;
    useAppStore.setState({
      initError: reason instanceof Error ? getUserErrorMessage(reason) : 'Failed to initialize app',
    });
  }
}
