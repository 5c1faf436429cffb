import type { OnboardingStep } from '@ostral/core/config/stored-config';
import { resource } from '../bridge-client/requests';
import { navigate } from '../routes/navigation';
import {
  isSignedOutStep,
  resolveAuthenticatedRoute,
  resolveUnauthenticatedRoute,
} from '../routes/onboarding-routes';
import { rendererErrorReporter } from '../telemetry/error-reporter';
import { toastFailure } from '../ui/toast-failure';

async function writeOnboardingStep(step: OnboardingStep): Promise<void> {
  await resource('config', 'update', { key: 'onboardingStep', value: step });
}

export function finishOnboarding(): Promise<void> {
  return writeOnboardingStep('done');
}

/** Stores the step, so that a restart resumes there, and shows its page. A failure is shown and answered as false. */
export async function goToStep(step: Exclude<OnboardingStep, 'done'>): Promise<boolean> {
  try {
    await writeOnboardingStep(step);
  } catch (error) {
    rendererErrorReporter.reportError('Failed to save the onboarding step', error, {
      'error.type': 'onboarding_step_write_failed',
    });
    toastFailure('Could not save your progress. Please try again.', error);
    return false;
  }
  // The route guard follows only a step that changed, and the stored one may have been this one already.
  navigate(
    isSignedOutStep(step)
      ? resolveUnauthenticatedRoute(step)
      : resolveAuthenticatedRoute({ onboardingStep: step }),
  );
  return true;
}
