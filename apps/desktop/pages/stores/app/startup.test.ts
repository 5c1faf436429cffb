/*
 * Runs start-up against a fake main process and checks the resulting shell phase, route or error.
 * The shared helper answers the requests, starts the route guard and then awaits start-up, so a
 * test begins with a settled shell. The last test skips the helper, because its start-up must
 * hang.
 */
import { fail, ok } from '@ostral/contract/envelope';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useLocation } from '../../routes/navigation';
import { useDataStore } from '../data/data-state';
import { installMainProcess } from '../main-process.fixture';
import { logout } from './account-actions';
import { useAppStore } from './app-store';
import { initRouteGuard } from './route-guard';
import { runStartupWithRetry } from './startup';

async function start(signedIn: boolean, config: object, route: string) {
  installMainProcess(
    {
      'auth.get': () => ok({ authenticated: signedIn, userEmail: 'ada@example.com' }),
      'auth.validate': () => ok({ success: true }),
      'auth.logout': () => fail('internal', 'The credential store is locked'),
      'config.get': () => ok(config),
      'sessions.bootstrap': () => ok({ sessions: [], drafts: {} }),
    },
    { getWindowContext: async () => ({ workspaceId: signedIn ? 'one' : null, route }) },
  );
  // The guard has to listen before start-up runs, as it is what turns the phase changes into
  // redirects. It is unsubscribed when the test ends.
  onTestFinished(initRouteGuard());
  await runStartupWithRetry();
}

// Columns are signed in, config, the window's route and the route expected. For instance,
// "/projects/p" falls back to "/sessions" unless `tasksAlphaEnabled` is true.
test.each([
  [false, {}, '/skills', '/login'],
  [false, { onboardingStep: 'security' }, '/login', '/onboarding/security'],
  [true, { onboardingStep: 'security' }, '/sessions', '/onboarding/persona'],
  [true, { onboardingStep: 'persona' }, '/onboarding/connect', '/onboarding/connect'],
  [true, { hasName: false }, '/automations', '/onboarding/name'],
  [true, {}, '/login', '/sessions'],
  [true, {}, '/settings/app', '/settings/app'],
  [true, {}, '/projects/p', '/sessions'],
  [true, { tasksAlphaEnabled: true }, '/projects/p', '/projects/p'],
])('signed in: %s, with %j, a window at %s opens at %s', async (signedIn, config, route, expected) => {
  await start(signedIn, config, route);
  expect(useAppStore.getState().shellPhase).toBe(signedIn ? 'ready' : 'unauthenticated');
  expect(useLocation.getState().route).toBe(expected);
});

test('a name that is emptied in the settings leaves the window where it is', async () => {
  await start(true, { hasName: true }, '/settings/preferences');
  // The guard remembers that a name was present, so this change does not lead to
  // "/onboarding/name".
  useDataStore.setState(({ config }) => ({ config: config && { ...config, hasName: false } }));
  expect(useLocation.getState().route).toBe('/settings/preferences');
});

test('a failed sign-out leaves the shell signed in', async () => {
  await start(true, {}, '/sessions');
  await logout();
  expect(useAppStore.getState().shellPhase).toBe('ready');
});

test('start-up gives up after two attempts that hang', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  installMainProcess({}, { getWindowContext: () => new Promise(() => {}) });
  // The time is 8000 ms for the first attempt, a 7000 ms pause and 8000 ms for the second, 23,000
  // in all.
  await Promise.all([runStartupWithRetry(), vi.advanceTimersByTimeAsync(23_000)]);
  expect(useAppStore.getState().initError).toBe('reconcileFromMain timed out after 8000ms');
});
