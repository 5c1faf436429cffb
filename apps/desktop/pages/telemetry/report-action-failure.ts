/*
 * Sends one failure two ways: to the error reporter, with attributes taken from the error, and to
 * the user as a toast.
 */
import { getUserErrorMessage, IpcCallError } from '../bridge-client/errors';
import { appToast } from '../ui/app-toast';
import { rendererErrorReporter } from './error-reporter';

/**
 * Adds nothing unless the error is an `IpcCallError`. Each entry of `recovery` becomes an
 * attribute of its own, with its value as text.
 */
function envelopeAttributes(error: unknown) {
  if (!(error instanceof IpcCallError)) return {};
  const { category, recovery } = error.ipcError;
  const attributes = Object.entries(recovery).map(([key, value]) => [
    `ipc.error.recovery.${key}`,
    String(value),
  ]);
  return { 'ipc.error.category': category, ...Object.fromEntries(attributes) };
}

/** Records a failed action of the user under `name` and tells them, by default in the same words. */
export function reportActionFailure(
  name: string,
  errorType: string,
  error: unknown,
  toastTitle = name,
): void {
  rendererErrorReporter.reportError(name, error, { 'error.type': errorType, ...envelopeAttributes(error) });
  const message = getUserErrorMessage(error) || 'Try again.';
  // A message equal to the title is left out, so the toast does not say it twice.
  appToast.error(toastTitle, { description: message === toastTitle ? undefined : message });
}
