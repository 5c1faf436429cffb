/*
 * Keeps the open example tab in local state, starting with the proposal, and sends the user on to
 * the "security" step.
 */
import { useState } from 'react';
import { goToStep } from '../onboarding-step';
import { OnboardingWelcomePageView } from './onboarding-welcome-page-view';
import type { WelcomeTab } from './welcome-examples';

export function OnboardingWelcomePage() {
  const [tab, setTab] = useState<WelcomeTab>('write-proposal');
  return (
    <OnboardingWelcomePageView activeTab={tab} onTabChange={setTab} onContinue={() => goToStep('security')} />
  );
}
