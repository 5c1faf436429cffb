/*
 * Runs the browser sign-in as two views: choosing, and waiting for the browser. Starting moves to
 * the waiting view, and each failure goes through one function that stores the message, returns to
 * choosing and records the event. When a recoverable credential store issue exists, a notice to
 * clear the store appears in both views.
 */
import { isRecoverableCredentialStoreIssue } from '@ostral/core/account/credential-health';
import { useCallback, useEffect, useState } from 'react';
import { getUserErrorMessage } from '../bridge-client/errors';
import { ipcClient } from '../bridge-client/ipc-client';
import { rpc } from '../bridge-client/requests';
import { OnboardingHeading } from '../onboarding/onboarding-frame';
import { resetCredentialStore, useCredentialHealthIssues } from '../stores/app/account-actions';
import { trackUiAnalyticsEvent } from '../telemetry/analytics';
import { CredentialNotice } from './credential-notice';
import { InlineButton, SignInLayout } from './sign-in-layout';

const properties = { method: 'web_handoff' } as const;

/** Starts the sign-in in the browser and shows its failures. After a success the shell leaves this screen by itself. */
export function SignInScreen() {
  const [view, setView] = useState<'choose' | 'web-handoff-pending'>('choose');
  const [errorMessage, setErrorMessage] = useState<string | null>(null);
  const [clearing, setClearing] = useState(false);
  // Takes the first recoverable issue; with none, the notice is left out.
  const storeIssue = useCredentialHealthIssues().find(isRecoverableCredentialStoreIssue);

  // Going back to the choose view is what makes the message visible, because the layout hides
  // errors behind a replacement. The empty dependency list keeps one identity, so the effect below
  // does not subscribe again on each render.
  const fail = useCallback((message: string) => {
    setErrorMessage(message);
    setView('choose');
    trackUiAnalyticsEvent({ type: 'desktop_login_failed', properties });
  }, []);

  // The value returned by the subscription becomes the effect's cleanup.
  useEffect(() => ipcClient.onWebHandoffResolved(() => fail('An error occurred. Please try again.')), [fail]);

  async function startHandoff() {
    // Also runs from "Try again", so an earlier message is dropped before the new attempt.
    setErrorMessage(null);
    trackUiAnalyticsEvent({ type: 'desktop_login_initiated', properties });
    setView('web-handoff-pending');
    try {
      const { success } = await rpc('auth.start-web-handoff');
      // A success changes nothing here: the waiting view stays until the handoff is resolved.
      if (!success) fail('Could not open Ostral in your browser. Please try again.');
    } catch (error) {
      fail(getUserErrorMessage(error));
    }
  }

  async function clearCredentials() {
    setClearing(true);
    setErrorMessage(null);
    try {
      await resetCredentialStore();
    } catch (error) {
      setErrorMessage(error instanceof Error ? error.message : 'Failed to clear stored credentials');
    }
    // Also after a failure: only this view shows the error.
    setView('choose');
    // Reached after a failure too, since the catch above does not rethrow; otherwise the notice's
    // button would stay disabled.
    setClearing(false);
  }

  return (
    <SignInLayout
      errorMessage={errorMessage}
      onSignIn={startHandoff}
      notice={
        storeIssue && <CredentialNotice issue={storeIssue} clearing={clearing} onClear={clearCredentials} />
      }
      replacement={
        view === 'web-handoff-pending' && (
          <OnboardingHeading title="Finish signing in in your browser" className="text-center">
            A browser tab didn't open? <InlineButton onClick={startHandoff}>Try again</InlineButton>
          </OnboardingHeading>
        )
      }
    />
  );
}
