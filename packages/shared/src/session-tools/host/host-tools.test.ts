/*
 * Tests the app tools, the team memory tools and the browser wait through sessions opened with
 * callbacks that stand in for the host. The tools are called by name, and the checks look at the
 * text the agent gets or at the requests that reached onAuthRequest.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { setMissingBackendFeatures } from '../../backend/backend-offer';
import { openSession } from '../session-tools.fixture';

test('only a listed app is offered for connection, unless the catalog cannot be read', async () => {
  const onAuthRequest = vi.fn();
  const searchIntegrations = vi.fn(async () => [
    { slug: 'notion', name: 'Notion', description: '', icon: 'n.svg', connected: [] },
  ]);
  const { call } = await openSession({ onAuthRequest, searchIntegrations });

  expect((await call('discover_integrations', { query: 'notes' })).text).toBe(
    'Found 1 matching integration(s):\n- Notion (`notion`)',
  );
  // The answer keeps the case of the trimmed slug, though the lookup among the built-in names
  // ignores case.
  expect((await call('connect_source', { slug: ' Chrome ' })).text).toContain('"Chrome" is a built-in tool');
  setMissingBackendFeatures(['appCatalog']);
  // The setting is not tied to the session opened above, so it is put back once the test ends.
  onTestFinished(() => void setMissingBackendFeatures([]));
  expect((await call('connect_source', { slug: 'gmail' })).text).toMatch(
    /not available.*connectors\.json.*send nothing there/,
  );
  // "NOTION" matches the listed slug whatever its case and goes out as "notion". "notion-2" is not
  // listed itself, so it is found through its base slug and keeps its number.
  for (const slug of ['NOTION', 'notion-2']) await call('connect_source', { slug });
  searchIntegrations.mockRejectedValue(new Error('offline'));
  // With the search rejected, slugs go through unlisted, and "Gmail" is derived from the slug
  // alone.
  await Promise.all(['gmail-2', 'slack'].map((slug) => call('connect_source', { slug })));
  // The lengths must match as well, so a request for the refused "Chrome" or "gmail" would fail
  // here.
  expect(onAuthRequest.mock.calls.flat()).toMatchObject([
    { sourceSlug: 'notion', displayName: 'Notion', displayIcon: 'n.svg', workspaceId: 'workspace' },
    { sourceSlug: 'notion-2', displayName: 'Notion' },
    { sourceSlug: 'gmail-2', displayName: 'Gmail' },
    { sourceSlug: 'slack' },
  ]);
  const requestIds = onAuthRequest.mock.calls.map(([{ requestId }]) => requestId);
  expect(new Set(requestIds).size).toBe(requestIds.length);
});

test('what is connected already is not offered for connection, but for a second account', async () => {
  const onAuthRequest = vi.fn();
  const searchIntegrations = async () => [
    { slug: 'gmail', name: 'Gmail', description: '', connected: ['gmail'] },
    { slug: 'notes', name: 'Notes', description: '', connected: ['notes'], hasOneAccount: true },
  ];
  const { call } = await openSession({ onAuthRequest, searchIntegrations });
  expect((await call('discover_integrations', { query: 'mail' })).text).toContain(
    'Gmail (`gmail`, connected)',
  );
  const answers = [];
  // "notes-2" is refused because its app takes one account, while "gmail-2" goes through beside
  // the connected "gmail".
  for (const slug of ['gmail', 'notes-2', 'gmail-2']) answers.push(await call('connect_source', { slug }));
  expect(answers).toMatchObject([
    { isError: true, text: expect.stringMatching(/^Gmail is connected already.*"gmail-2"/) },
    { isError: true, text: expect.stringContaining('no second account') },
    {},
  ]);
  expect(onAuthRequest.mock.calls.flat()).toMatchObject([{ sourceSlug: 'gmail-2' }]);
});

test('team memories are listed and read, and a cancelled browser wait is a failure', async () => {
  const { call } = await openSession({
    getTeamMemories: () => [{ slug: 'tone', name: 'Tone', description: null, content: 'Be\n brief' }],
    onBrowserWaitForUser: () => Promise.reject(new Error('Session disposed')),
  });
  expect((await call('list_team_memories')).text).toBe(
    'Available team memories:\n- Tone (`tone`)\n  Preview: Be brief',
  );
  // Reading keeps the line break that the preview folds into a space.
  expect((await call('read_team_memory', { slug: 'tone' })).text).toBe('# Tone\nSlug: tone\n\nBe\n brief');
  expect(await call('browser_wait_for_user', { reason: 'Log in' })).toEqual({
    text: 'Session disposed',
    isError: true,
  });
});
