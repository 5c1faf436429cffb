/*
 * Asks for the user's name, saves it over the bridge and moves on to whichever onboarding step the
 * configuration holds. The trimmed text is what gets checked, sent and stored. A failed save
 * leaves the text in place, so the user can submit again.
 */
import { type SubmitEvent, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { navigate } from '../../routes/navigation';
import { resolveAuthenticatedRoute } from '../../routes/onboarding-routes';
import { useDataStore } from '../../stores/data/data-state';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';
import { TextInput } from '../../ui/text-input';
import { OnboardingButton, OnboardingFrame, OnboardingHeading } from '../onboarding-frame';
import { useOnboardingStore } from './onboarding-store';

const MAX_NAME_LENGTH = 100;

export function OnboardingNamePage() {
  const [text, setText] = useState('');
  const [saving, setSaving] = useState(false);
  const name = text.trim();
  // A name of spaces only trims to an empty string and cannot be saved, nor can a second save
  // start during the first.
  const canSave = name !== '' && !saving;

  async function save(event: SubmitEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    if (!canSave) return;
    setSaving(true);
    try {
      const outcome = await rpc('auth.capture-name', { name });
      // Turns a refusal into an exception, so that it gets the same report and toast as a failed
      // call.
      if (!outcome.success) throw new Error(outcome.error || 'unknown_error');
      useOnboardingStore.getState().setUserName(name);
      // The name has just been saved, so `hasName` is given as true instead of being looked up.
      // The step is read from the store now, after the await, and not from the last render.
      navigate(
        resolveAuthenticatedRoute({
          hasName: true,
          onboardingStep: useDataStore.getState().config?.onboardingStep,
        }),
      );
    } catch (error) {
      rendererErrorReporter.reportError('Failed to capture user name', error, {
        'error.type': 'name_capture_failed',
      });
      appToast.error('Could not save your name. Please try again.');
    } finally {
      setSaving(false);
    }
  }

  return (
    <OnboardingFrame>
      <OnboardingHeading title="What should we call you?">
        Your name helps Ostral personalize your experience.
      </OnboardingHeading>
      <form onSubmit={save} className="grid gap-3">
        <TextInput
          autoFocus
          aria-label="Your name"
          placeholder="Your name"
          maxLength={MAX_NAME_LENGTH}
          value={text}
          onChange={(event) => setText(event.target.value)}
          className="h-10"
        />
        <OnboardingButton type="submit" disabled={!canSave}>
          {saving ? 'Saving...' : 'Continue'}
        </OnboardingButton>
      </form>
    </OnboardingFrame>
  );
}
