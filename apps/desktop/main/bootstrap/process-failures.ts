/*
 * Registers the last handlers for errors that nothing else caught. Both trace the error for a
 * smoke run, then log and record it, as a warning when it is a passing network error and as an
 * error otherwise. They differ in what follows.
 */
import { withDeadline } from '@ostral/core/async/with-deadline';
import { isTransientNetworkError } from '@ostral/core/errors/transient-network';
import { mainLog } from '@ostral/shared/logging/logger';
import { recordError, recordWarning } from '@ostral/shared/telemetry/record-error';
import { shutdownTelemetry } from '../telemetry/telemetry';
import type { EarlyLaunch } from './launch';

const CRASH_EXIT_LIMIT_MS = 3000;

/** An uncaught exception ends the process. An unhandled rejection is only recorded. */
export function handleProcessFailures({ host, smoke }: Pick<EarlyLaunch, 'host' | 'smoke'>): void {
  // With a listener in place, Node no longer ends the process by itself, so the exit below has to
  // be explicit.
  process.on('uncaughtException', async (error) => {
    smoke.trace('bootstrap.uncaught-exception', error);
    const attributes = { source: 'uncaughtException' };
    // This changes only how the error is reported. A network error that arrives here ends the
    // process too.
    if (isTransientNetworkError(error)) {
      mainLog.warn('Uncaught network error (expected):', error.message);
      recordWarning('network.transient', error, { ...attributes, 'network.transient': true });
    } else {
      mainLog.warn('Uncaught exception:', error);
      recordError(error, attributes);
    }
    // `allSettled` turns a failed telemetry shutdown into a normal result, and the deadline cuts
    // off a hanging one after three seconds, so the exit is reached either way.
    await withDeadline(Promise.allSettled([shutdownTelemetry()]), CRASH_EXIT_LIMIT_MS);
    host.app.exit(1);
  });

  process.on('unhandledRejection', (reason) => {
    // A promise can be rejected with any value: `'x'` becomes an error with the message `x`, and
    // `undefined` one with `unknown rejection`.
    const error = reason instanceof Error ? reason : new Error(String(reason ?? 'unknown rejection'));
    smoke.trace('bootstrap.unhandled-rejection', error);
    const attributes = { 'error.type': 'unhandledRejection' };
    if (isTransientNetworkError(error)) {
      mainLog.warn(`Unhandled network rejection (expected): ${error.message}`);
      recordWarning('network.transient', error, { ...attributes, 'network.transient': true });
    } else {
      mainLog.warn(`Unhandled rejection: ${error.message}${error.stack ? `\n${error.stack}` : ''}`);
      recordError(error, attributes);
    }
  });
}
