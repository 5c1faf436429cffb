/*
 * Signs in to a Claude subscription through two views, chosen by oauthWaitingForCode. The first
 * starts the OAuth flow, and when that request succeeds the controller dispatches the step that
 * waits for a code. The second takes the pasted code and hands it to submitOAuthCode. Both show
 * the error held in the shared setup state.
 */
import { ExternalLink } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../ui/button';
import { TextInput } from '../../ui/text-input';
import { BackAndCancel, SetupStep, type SetupViewProps } from './setup-step';

function AuthCodeForm({
  title,
  setup: { state, dispatch, isBusy, submitOAuthCode },
}: SetupViewProps & { title: string }) {
  // The typed code belongs to this form alone and is gone once the form unmounts; the shared setup
  // state never holds it.
  const [code, setCode] = useState('');
  return (
    <SetupStep
      title={title}
      subtitle="Paste the authorization code from your browser below."
      error={state.error}
      onSubmit={() => {
        // Spaces around a pasted code are dropped, so "  abc " is sent as "abc". A blank field
        // sends nothing and raises no error.
        if (code.trim()) void submitOAuthCode(code.trim());
      }}
      buttons={
        <>
          <Button
            variant="ghost"
            className="mr-auto"
            disabled={isBusy}
            onClick={() => dispatch({ type: 'oauth-code-back' })}
          >
            Back
          </Button>
          <Button type="submit" disabled={isBusy}>
            {isBusy ? 'Verifying...' : 'Submit Code'}
          </Button>
        </>
      }
    >
      {/* Read-only rather than disabled, so that it still has the focus after a refused code. */}
      <TextInput
        id="auth-code"
        autoFocus
        autoComplete="off"
        aria-label="Authorization code"
        placeholder="Paste your authentication code here"
        readOnly={isBusy}
        value={code}
        onChange={(event) => setCode(event.target.value)}
      />
    </SetupStep>
  );
}

export function SubscriptionSignIn({ setup }: SetupViewProps) {
  const { state, isBusy, startOAuth } = setup;
  const title = state.editing ? 'Re-authenticate Claude' : 'Connect Claude Subscription';
  // The code form is mounted just for this step, so its field starts out empty each time the step
  // is entered.
  if (state.oauthWaitingForCode) return <AuthCodeForm title={title} setup={setup} />;
  return (
    <SetupStep
      title={title}
      subtitle="Sign in with your Claude Pro or Max account."
      error={state.error}
      buttons={<BackAndCancel setup={setup} />}
    >
      <Button autoFocus disabled={isBusy} onClick={() => void startOAuth()}>
        <ExternalLink className="size-4" />
        Open Claude Login
      </Button>
    </SetupStep>
  );
}
