import { getUserErrorMessage } from '../../bridge-client/errors';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';

export function reportFailure(op: string, error: unknown): void {
  rendererErrorReporter.reportError(`[SessionStore] ${op}`, error, { store: 'session', op });
}

/** For a failure that the user has to know of. */
export function showFailure(op: string, error: unknown, title = op): void {
  reportFailure(op, error);
  appToast.error(title, { description: getUserErrorMessage(error) || 'Unknown error' });
}
