import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { toastFailure } from '../../ui/toast-failure';

export function reportFailure(op: string, error: unknown): void {
  rendererErrorReporter.reportError(`[SessionStore] ${op}`, error, { store: 'session', op });
}

/** For a failure that the user has to know of. */
export function showFailure(op: string, error: unknown, title = op): void {
  reportFailure(op, error);
  toastFailure(title, error);
}
