/*
 * Maps the step in the matched route to the page that shows it. The table is typed over the whole
 * step union, so a new step without a page does not compile. The pages take no props from here.
 */
import type { OnboardingRouteStep } from '@ostral/contract/routes/window-route';
import type { ComponentType } from 'react';
import { OnboardingAutomationsPage } from './education/onboarding-automations-page';
import { OnboardingMemoryPage } from './education/onboarding-memory-page';
import { OnboardingSecurityPage } from './education/onboarding-security-page';
import { OnboardingConnectPage } from './setup/onboarding-connect-page';
import { OnboardingNamePage } from './setup/onboarding-name-page';
import { OnboardingPersonaPage } from './setup/onboarding-persona-page';
import { OnboardingSkillPage } from './setup/onboarding-skill-page';
import { OnboardingWelcomePage } from './welcome/onboarding-welcome-page';

/** In the order a new user meets them. Signing in comes between the automations and the name. */
const PAGES: Record<OnboardingRouteStep, ComponentType> = {
  welcome: OnboardingWelcomePage,
  security: OnboardingSecurityPage,
  memory: OnboardingMemoryPage,
  automations: OnboardingAutomationsPage,
  name: OnboardingNamePage,
  persona: OnboardingPersonaPage,
  skill: OnboardingSkillPage,
  connect: OnboardingConnectPage,
};

export function OnboardingScreen({ match }: { match: { step: OnboardingRouteStep } }) {
  // The capital lets JSX treat the variable as a component. Each step has a different one, so a
  // change of step unmounts the old page along with its local state.
  const Page = PAGES[match.step];
  return <Page />;
}
