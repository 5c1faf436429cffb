/*
 * Exercises the screens and helpers for connected apps against a fake main process, whose answers
 * are keyed by request name and whose `sent` returns what was asked. The fake is installed before
 * anything renders. Where a test needs apps listed beforehand, it sets the workspace and then
 * writes the list into the shared data store. Outcomes are read from the page, the toasts, the
 * return values or the requests sent.
 */
import { fail, ok } from '@ostral/contract/envelope';
import type { IntegrationConnectResolved } from '@ostral/contract/pushed-events';
import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import { act, renderHook, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { useDataStore } from '../stores/data/data-state';
import { dataStore } from '../stores/data/data-store';
import { installMainProcess } from '../stores/main-process.fixture';
import { useSessionStore } from '../stores/session/session-state';
import { appToast } from '../ui/app-toast';
import { render } from '../ui/render.fixture';
import { AddAppGuide } from './add-app-guide';
import { AuthRequestRow } from './auth-request/auth-request-row';
import { SourcePage } from './detail/source-page';
import { findExpiredAccount } from './expired-account';
import { ConnectPrivacyDialog } from './gate/connect-privacy-dialog';
import { groupSources } from './list/source-groups';
import { SkillLaunchGateProvider } from './skill-launch-gate';
import { SourcesPage } from './sources-page';
import { useConnectAttempts } from './use-connect-attempts';

/**
 * An app with no accounts that is ready to connect. Whatever `fields` holds overrides these
 * defaults.
 */
function app(id: string, fields: Partial<IntegrationListItem> = {}): IntegrationListItem {
  return {
    id,
    name: id,
    provider: id,
    icon: '',
    category: '',
    keywords: [],
    type: 'mcp',
    status: 'available',
    ...fields,
  };
}

/**
 * One working account at index 0 and one expired at index 1. The second has no label, so a test
 * can see what is shown in its place.
 */
const gmail = app('gmail', {
  status: 'connected',
  connectedAccounts: [
    { id: 'first', accountIndex: 0, state: 'connected', accountLabel: 'ada@example.com' },
    { id: 'second', accountIndex: 1, state: 'auth_required' },
  ],
});

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });

/**
 * The card is rendered inside the gate's provider, so its Connect button meets the privacy dialog
 * when no app is connected. Returns the fake, for reading the requests.
 */
function showAuthRequest(answers: Parameters<typeof installMainProcess>[0]) {
  const main = installMainProcess(answers);
  const request = {
    requestId: 'r',
    sourceSlug: 'gmail',
    sourceName: 'Gmail',
    displayName: 'Gmail',
    createdAt: 0,
  };
  render(
    <SkillLaunchGateProvider>
      <AuthRequestRow request={{ ...request, status: 'pending' }} sessionId="s" workspaceId="w" />
    </SkillLaunchGateProvider>,
  );
  return main;
}

test('each account has a line with its own state, and its app stays available if it can have another', () => {
  // Keeps only the working account, and allows no other.
  const notes = {
    ...gmail,
    id: 'notes',
    hasOneAccount: true,
    connectedAccounts: gmail.connectedAccounts?.slice(0, 1),
  };
  const { connected, available } = groupSources([
    gmail,
    notes,
    app('slack', { status: 'pending' }),
    app('zoom'),
  ]);
  // The first account's key is the app's id, and the one at index 1 gets `gmail-2`. Without a
  // label that one reads `Account 2`. The pending app has no accounts but still gets a line.
  expect(
    connected.map(({ key, integration }) => [key, integration.status, integration.accountLabel]),
  ).toEqual([
    ['gmail', 'connected', 'ada@example.com'],
    ['gmail-2', 'auth_required', 'Account 2'],
    ['notes', 'connected', 'ada@example.com'],
    ['slack', 'pending', undefined],
  ]);
  // `gmail` can take another account and so is in both lists. `notes` is full and `slack` is
  // pending, so neither is offered.
  expect(available.map(({ id }) => id)).toEqual(['gmail', 'zoom']);
});

test('the page of an account that is gone offers to connect one', async () => {
  // Only the account at index 1 is left, so the key `gmail` no longer has an account of its own.
  const [, second] = gmail.connectedAccounts ?? [];
  const left = { ...gmail, workspaceId: 'w', status: 'available', connectedAccounts: [second] };
  installMainProcess({ 'integrations.get': () => ok(left) });
  const onConnect = vi.fn();
  render(<SourcePage sourceKey="gmail" workspaceId="w" onConnect={onConnect} />);
  await userEvent.click(await screen.findByRole('button', { name: 'Connect' }));
  // Called with no source id: this is a new connect, not a renewal of the account that is left.
  expect(onConnect).toHaveBeenCalledWith('gmail');
});

test('the page of an app tells of its use since it was last open', async () => {
  // The answer returns this same object each time, so changing it later changes what the next
  // request gets.
  const detail = { ...gmail, workspaceId: 'w' };
  installMainProcess({
    'integrations.get': () => ok(detail),
    'connectors.getTools': () => ok({ success: true, tools: [] }),
  });
  const page = <SourcePage sourceKey="gmail" workspaceId="used" onConnect={() => {}} />;
  const { unmount } = render(page);
  expect(await screen.findByText('Never')).toBeTruthy();
  unmount();
  // Months count from zero, so 2 is March. The date is built in local time, and the expected day
  // holds in any time zone.
  Object.assign(detail, { lastTestedAt: new Date(2026, 2, 5, 9).getTime() });
  // The second mount has to ask again; a detail kept from the first would still say `Never`.
  render(page);
  expect(await screen.findByText(/^Mar 5, 2026/)).toBeTruthy();
});

test('a check for new apps says so when the list has a fault', async () => {
  const toast = vi.spyOn(appToast, 'error');
  installMainProcess({ 'integrations.list': () => fail('internal', 'Mend connectors.json') });
  dataStore.onWorkspaceChange('w');
  useDataStore.setState({ integrations: [gmail] });
  render(<AddAppGuide isFirst={false} />);
  await userEvent.click(button('Check again'));
  // Polled, because the toast comes only after the request has been answered.
  await expect
    .poll(() => toast)
    .toHaveBeenCalledWith('Failed to load apps', { description: 'Mend connectors.json' });
});

test('a fault in the list of apps is named also beside those that were listed before', async () => {
  installMainProcess({ 'integrations.list': () => fail('internal', 'Mend connectors.json') });
  dataStore.onWorkspaceChange('w');
  // Stands for the list loaded earlier. The page has to show the new failure and keep this
  // account's line.
  useDataStore.setState({ integrations: [gmail] });
  render(<SourcesPage match={{ kind: 'sources' }} />);
  expect((await screen.findByRole('alert')).textContent).toContain('Mend connectors.json');
  expect(screen.getByText('ada@example.com')).toBeTruthy();
});

test.each([
  ['gmail', /reads through it to get to know your work, and from then on checks it/],
  ['notes', /reads through it to get to know your work\./],
])('before the first app is %s, the user reads what begins with the connection', (slug, words) => {
  // The pattern for `notes` ends with the full stop, so it fails if the promise of later checks is
  // added there too.
  render(<ConnectPrivacyDialog slug={slug} onConfirm={vi.fn()} onDismiss={vi.fn()} />);
  expect(screen.getByRole('dialog').textContent).toMatch(words);
});

test('a check for new apps names one that the list has shown since the user came back from their editor', async () => {
  const toast = vi.spyOn(appToast, 'info');
  // The store and the answer hold the same apps, so comparing before with after would find nothing
  // new. `Notes` is still the one to name: `gmail` is connected and `iMessage` is local.
  const integrations = [gmail, app('Notes'), app('iMessage', { type: 'local' })];
  installMainProcess({ 'integrations.list': () => ok(integrations) });
  dataStore.onWorkspaceChange('w');
  useDataStore.setState({ integrations });
  render(<AddAppGuide isFirst={false} />);
  await userEvent.click(button('Check again'));
  // Gives undefined until the first toast is there, and the poll then tries again.
  await expect.poll(() => toast.mock.calls[0]?.[0]).toBe('Found Notes');
});

test("a chat's card renews the expired account, waits for the browser, and can be cancelled or refused", async () => {
  const [first, second] = gmail.connectedAccounts ?? [];
  // The two accounts get different labels, so the card's text proves which one it picked.
  const connectedAccounts = [first!, { ...second!, accountLabel: 'ada@home.example' }];
  dataStore.onWorkspaceChange('w');
  // Listed before the app refused the agent.
  useDataStore.setState({ integrations: [app('gmail', { status: 'connected' })] });
  // The stored app has no accounts, so the card can name the expired one only from this answer.
  const main = showAuthRequest({
    'integrations.list': () => ok([{ ...gmail, connectedAccounts }]),
    'integrations.connect': () => ok({ status: 'pending', id: 'gmail' }),
  });
  expect(await screen.findByText('Connect ada@home.example so that Ostral can continue')).toBeTruthy();
  await userEvent.click(button('Connect'));
  // A `pending` answer leaves the attempt open, as the sign-in goes on in the browser, and the
  // card offers Cancel meanwhile.
  await userEvent.click(button('Cancel'));
  expect(main.sent('integrations.connect')).toEqual([
    {
      workspaceId: 'w',
      id: 'gmail',
      sourceId: 'second',
      sessionContext: { sessionId: 's', authRequestId: 'r' },
    },
  ]);
  // Cancelling names the app alone, not the account or the chat's request.
  expect(main.sent('integrations.cancelConnect')).toEqual([{ workspaceId: 'w', integrationId: 'gmail' }]);
  // The cancelled attempt left the chat's request open; only this refusal completes it, marked as
  // cancelled.
  await userEvent.click(button('Not now'));
  expect(main.sent('sessions.update')).toMatchObject([
    { command: { type: 'completeAuth', cancelled: true } },
  ]);
});

test('a card for one account renews that one, and not another', () => {
  // The plain id `gmail` finds the app's expired account although that is the second one.
  // `gmail-3` names an account that does not exist, and `zoom` an app that is not listed.
  expect(
    ['gmail', 'gmail-2', 'gmail-3', 'zoom'].map((slug) => findExpiredAccount([gmail], slug)?.id),
  ).toEqual(['second', 'second', undefined, undefined]);
});

test('an app that is connected again at once can still be cancelled', async () => {
  // Collects the hook's subscriptions, so that the test chooses when the main process reports an
  // outcome.
  const listeners = new Set<(resolution: IntegrationConnectResolved) => void>();
  // Keeps the cancel request unanswered until the test resolves it.
  const cancelled = Promise.withResolvers<void>();
  const main = installMainProcess(
    {
      'integrations.connect': () => ok({ status: 'pending', id: 'gmail' }),
      'integrations.cancelConnect': () => cancelled.promise.then(() => ok({ status: 'cancelled' })),
    },
    {
      onIntegrationConnectResolved: (listener) => {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    },
  );
  const { result } = renderHook(() => useConnectAttempts('w'));
  await act(() => result.current.connect('gmail'));
  // `cancel` runs as far as its first await before `connect` starts, so `gmail` is already
  // released and its cancellation noted. `connect` then adds the id again and waits for that
  // cancellation.
  const first = result.current.cancel('gmail');
  const second = result.current.connect('gmail');
  // This event belongs to the first attempt and must arrive while the cancel is still open. If the
  // hook took it for the second, it would release the id and the second request would never be
  // sent.
  act(() => {
    for (const listener of listeners)
      listener({ workspaceId: 'w', integrationId: 'gmail', status: 'cancelled' });
  });
  cancelled.resolve();
  await act(() => Promise.all([first, second]));
  // The id is still connecting, so `cancel` would find it and act.
  expect([...result.current.connecting]).toEqual(['gmail']);
  expect(main.sent('integrations.connect')).toHaveLength(2);
});

test('the first connect waits for consent, and a passing outage is shown and holds the button back', async () => {
  const main = showAuthRequest({
    'integrations.connect': () =>
      fail('provider_unavailable', 'Try again.', { kind: 'retry', backoff: true }),
  });
  await userEvent.click(button('Connect'));
  // Dismissing the dialog drops the held connect, so nothing may have been sent.
  await userEvent.keyboard('{Escape}');
  expect(main.sent('integrations.connect')).toEqual([]);

  await userEvent.click(button('Connect'));
  // The dialog's own button, which runs the held connect.
  await userEvent.click(button('Connect Gmail to Ostral'));
  await screen.findByText('Try again.');
  // The failure asks for a retry with backoff, so the button is disabled for now.
  expect(button('Connect').disabled).toBe(true);
});

test('a workflow that lacks system access cannot be run anyway, and goes on once a recheck finds it', async () => {
  // Each recheck takes the next answer: refused first, then granted.
  const answers = [false, true];
  const main = installMainProcess(
    { 'platform.requestFullDiskAccess': () => ok({ granted: answers.shift() }) },
    { onIntegrationConnectResolved: () => () => {} },
  );
  useSessionStore.setState({
    preconditionFailure: {
      id: 1,
      sessionId: 's',
      pendingInputId: 'q',
      skillSlugs: ['k'],
      missingSlugs: [],
      missingCapabilities: ['full_disk_access'],
    },
  });
  // No children are needed, since the dialog depends on the session store alone.
  render(<SkillLaunchGateProvider>{null}</SkillLaunchGateProvider>);
  expect(screen.queryByText('Run anyway')).toBeNull();
  // The number of replays expected after each click: none while access is refused, one once it is
  // granted.
  for (const replays of [0, 1]) {
    await userEvent.click(button("I've granted access — recheck"));
    expect(main.sent('session.retryPreconditionFailure')).toHaveLength(replays);
  }
});
