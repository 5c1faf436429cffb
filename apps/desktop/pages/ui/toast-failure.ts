import { getUserErrorMessage } from '../bridge-client/errors';
import { appToast } from './app-toast';

/** Says what could not be done and, below it, why. */
export function toastFailure(title: string, error: unknown): void {
  appToast.error(title, { description: getUserErrorMessage(error) || 'Unknown error' });
}
