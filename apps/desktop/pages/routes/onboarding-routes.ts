/*
 * Picks the route a user belongs on from the sign-in state and the onboarding step, and decides
 * whether the current route has to give way to it. Signed-out users end up at an early step or at
 * the login, signed-in ones at a later step or in the application.
 */
import type { OnboardingStep } from '@ostral/core/config/stored-config';

const PERSONA_ROUTE = '/onboarding/persona';

/**
 * Partial, as "done" has no page. Lookups need a fallback.
 */
const ONBOARDING_STEP_ROUTES: Partial<Record<OnboardingStep, string>> = {
  welcome: '/onboarding/welcome',
  automations: '/onboarding/automations',
  memory: '/onboarding/memory',
  security: '/onboarding/security',
  login: '/login',
  persona: PERSONA_ROUTE,
  skill: '/onboarding/skill',
  connect: '/onboarding/connect',
};

const PRE_SIGN_IN_ONBOARDING_STEPS: ReadonlySet<OnboardingStep> = new Set([
  'welcome',
  'automations',
  'memory',
  'security',
]);

/** Whether a user at this step has yet to get past the sign-in screen. */
export function isSignedOutStep(step: OnboardingStep): boolean {
  return step === 'login' || PRE_SIGN_IN_ONBOARDING_STEPS.has(step);
}

export function resolveUnauthenticatedRoute(step: OnboardingStep = 'done'): string {
  // A later step such as "skill" leads to the login here, although it has a route of its own.
  return (isSignedOutStep(step) && ONBOARDING_STEP_ROUTES[step]) || '/login';
}

export function resolveAuthenticatedRoute({
  hasName = true,
  onboardingStep = 'done',
}: {
  hasName?: boolean;
  onboardingStep?: OnboardingStep;
}): string {
  // A missing name goes before any step, even "done".
  if (!hasName) return '/onboarding/name';
  // Being signed in, the user has these steps behind them and goes on with the first one after the
  // login.
  if (isSignedOutStep(onboardingStep)) return PERSONA_ROUTE;
  if (onboardingStep === 'done') return '/sessions';
  return ONBOARDING_STEP_ROUTES[onboardingStep] ?? PERSONA_ROUTE;
}

/** "/sessions" stands for any application route, and the persona step for any onboarding page. */
export function shouldRedirectToRoute(target: string, current: string): boolean {
  if (current === target) return false;
  // Someone on "/onboarding/skill" is left there, while someone on "/sessions" is sent to the
  // persona step.
  if (target === PERSONA_ROUTE) return !current.startsWith('/onboarding/');
  if (target === '/sessions')
    return current === '/' || current === '/login' || current.startsWith('/onboarding');
  return true;
}
