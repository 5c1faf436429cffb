/*
 * Runs the setup steps of onboarding against a main process whose answers each test supplies.
 * signedIn installs those answers, marks the user as authenticated and returns a reader for the
 * steps that were saved through config.update. The tests then compare the saved steps, the current
 * path or the list of workflows with what the user should meet. The stores are shared between
 * tests, so each test sets what it depends on, and the onboarding store is reset afterwards.
 */
import { fail, ok } from '@ostral/contract/envelope';
import { act, renderHook, screen, waitFor } from '@testing-library/react';
import { expect, onTestFinished, test } from 'vitest';
import { useLocation } from '../../routes/navigation';
import { useAppStore } from '../../stores/app/app-store';
import { dataStore } from '../../stores/data/data-store';
import { installMainProcess } from '../../stores/main-process.fixture';
import { render } from '../../ui/render.fixture';
import { skipToFirstChat } from './first-chat';
import { OnboardingPersonaPage } from './onboarding-persona-page';
import { useOnboardingStore } from './onboarding-store';
import { usePersonaWorkflows } from './use-persona-workflows';

function signedIn(answers: Parameters<typeof installMainProcess>[0]) {
  // The analytics stub does nothing, so that tracking calls resolve without an answer of their
  // own.
  const main = installMainProcess(answers, { trackAnalyticsUiEvent: async () => {} });
  useAppStore.setState({
    shellPhase: 'ready',
    auth: { status: 'authenticated', userEmail: 'ada@example.com' },
  });
  // Without this, a persona chosen in one test would still be selected in the next.
  onTestFinished(useOnboardingStore.getState().reset);
  // A function and not a list, so that it reads the messages sent up to the moment of the call.
  return { writtenSteps: () => main.sent('config.update').map(({ value }) => value) };
}

test('a first chat that cannot start leads back to the workflow page, with the choices kept', async () => {
  const { writtenSteps } = signedIn({ 'sessions.create': () => fail('internal', 'The disk is full') });
  useOnboardingStore.getState().setSelectedPersona('other');

  expect(await skipToFirstChat('one', 'other', [])).toBe(false);

  // The order matters: onboarding is first saved as done, and the failed session then puts the
  // step back to the workflow page.
  expect(writtenSteps()).toEqual(['done', 'skill']);
  expect(useLocation.getState().pathname).toBe('/onboarding/skill');
  expect(useOnboardingStore.getState().selectedPersona).toBe('other');
});

test('the persona page offers a retry when the account cannot be loaded, and forwards a known persona once', async () => {
  // The first request takes the failure out of the list. From then on shift finds nothing, so each
  // later request gets the consultant account.
  const replies = [fail('provider_unavailable', 'The backend is down')];
  const { writtenSteps } = signedIn({
    'mobileCompanion.get': () => replies.shift() ?? ok({ useCase: 'consultant' }),
  });
  const { user } = render(<OnboardingPersonaPage />);

  await user.click(await screen.findByRole('button', { name: /Retry|Try again/ }));

  await waitFor(() => expect(useLocation.getState().pathname).toBe('/onboarding/skill'));
  // A single entry shows that the page forwarded once, even if it was drawn several times after
  // the reply.
  expect(writtenSteps()).toEqual(['skill']);
});

test('the apps that come with a Mac do not bring up workflows for other apps', async () => {
  const skill = (slug: string, requiredSources: string[]) => ({
    slug,
    content: '',
    metadata: { name: slug, description: '', category: 'workflow', persona: 'other', requiredSources },
  });
  // While a local app is the only integration, "triage", which needs gmail, stays out. One
  // integration of another type brings it in, although gmail itself is still not among them.
  const ofTheMac = { id: 'imessage', type: 'local' };
  const integrations = [ofTheMac];
  signedIn({
    'skills.list': () => ok([skill('tidy', []), skill('triage', ['gmail'])]),
    'integrations.list': () => ok(integrations),
  });
  dataStore.onWorkspaceChange('one');
  const { result } = renderHook(() => usePersonaWorkflows('other').map(({ slug }) => slug));
  await waitFor(() => expect(result.current).toEqual(['tidy']));
  // The handler answers with this same array, so the entry shows up once the invalidated resource
  // is fetched again.
  integrations.push({ id: 'notion', type: 'mcp' });
  await act(() => dataStore.invalidate('integrations'));
  expect(result.current).toEqual(['tidy', 'triage']);
});
