/*
 * Runs the suggestion path from the window snapshot to the finished result against a scripted
 * model server, with a scripted foreground in place of the real screen. setUp queues the model's
 * replies and returns a suggest function whose argument changes single fields of the INBOX
 * snapshot. The tests look at the requests that reached the model and at the debug path in the
 * result. The last one calls composeBackendSuggestions directly.
 */
import { connection, putConfig } from '@ostral/shared/config/config-folder.fixture';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { ScriptedForeground } from '@ostral/testkit/scripted-foreground';
import {
  apiError,
  type Reply,
  SCRIPTED_API_KEY,
  startScriptedModel,
  toolUse,
} from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { FocusedAppSnapshot } from '../focus/focused-app';
import { composeBackendSuggestions } from './compose-cards';
import { suggestFromActiveWindow } from './suggest-from-active-window';
import { SuggestionRequester } from './suggestion-requester';

/**
 * The count in the title and the mail address both matter: the first is ignored by the cache, the
 * second is matched to Gmail in the last test.
 */
const INBOX: FocusedAppSnapshot = {
  bundleId: 'browser',
  ownerName: 'Browser',
  pid: 7,
  windowId: 1,
  title: 'Inbox (3)',
  url: 'https://mail.google.com/mail',
  appRect: { x: 0, y: 0, width: 800, height: 600 },
  isFullScreen: false,
};
const idea = (title: string) => ({ title, detail: 'Why', prompt: 'Do it', kind: 'task' }) as const;
/**
 * Takes unknown values, so that tests can also send malformed suggestions.
 */
const propose = (...suggestions: unknown[]) => toolUse('propose_suggestions', { suggestions });

async function setUp(...replies: Reply[]) {
  const model = await startScriptedModel();
  onTestFinished(() => model.close());
  // Replies are used up in order. After the last one each request gets a valid proposal, so tests
  // that do not care about the answer pass none.
  model.intercept(() => replies.shift() ?? propose(idea('Reply')));
  const own = { providerType: 'anthropic_compat', authType: 'api_key', baseUrl: model.url } as const;
  putConfig({ llmConnections: [connection('own', { ...own, models: ['large'], defaultModel: 'large' })] });
  await getCredentialManager().setLlmApiKey('own', SCRIPTED_API_KEY);
  const foreground = new ScriptedForeground();
  foreground.windowText = 'Grace asks whether the launch can move to the second week of May';
  const host = foreground.facets(createMemoryHost().windows.createOverlay);
  const deps = {
    host,
    // The catalog request fails in all tests that use setUp, which shows that suggestions do not
    // depend on it.
    backendFetch: async () => new Response(null, { status: 500 }),
    requester: new SuggestionRequester('', host.windowReader),
  };
  const suggest = (change: Partial<FocusedAppSnapshot> = {}, useScreenContext = true) =>
    suggestFromActiveWindow(deps, { snapshot: { ...INBOX, ...change }, workspaceId: 'w', useScreenContext });
  return { model, foreground, suggest };
}

/**
 * Moves the clock that Date.now reads, so the time limits can pass without waiting. The real clock
 * returns when the test ends.
 */
function skipAhead(ms: number): void {
  vi.setSystemTime(Date.now() + ms);
  onTestFinished(() => void vi.useRealTimers());
}

test.each([true, false])(
  'the picture and text of the window reach the model only by consent: %s',
  async (allowed) => {
    const { model, suggest } = await setUp();
    const { debug } = await suggest({}, allowed);
    // Searches the raw body, so the picture or text would be found in whatever field it was sent.
    const sent = model.requests[0]?.raw ?? '';
    expect(debug.path).toBe(allowed ? 'llm-screen' : 'llm-metadata');
    expect([sent.includes('image/png'), sent.includes('Grace asks')]).toEqual([allowed, allowed]);
    expect(sent).toContain('- (none connected yet)');
  },
);

test('the same title or much the same content costs no second call', async () => {
  const { model, foreground, suggest } = await setUp();
  await suggest();
  // "Inbox (3)" and "Inbox (12)" both normalize to "Inbox", so this is a hit by title.
  await suggest({ title: 'Inbox (12)' });
  // One second past the life of a title match, so what follows has to match by content.
  skipAhead(121_000);
  // The title and text have 14 words, hence 12 shingles. Only the first contains the title, so 11
  // of 13 different ones are shared: 0.85, well above the threshold.
  await suggest({ title: 'Starred' });
  expect(model.requests).toHaveLength(1);

  foreground.windowText = 'Something else entirely';
  // The title was taken over by the hit before, but the entry is still 121 seconds old, so the
  // title no longer counts. The new text shares no shingle with the old one and costs the second
  // call.
  await suggest({ title: 'Starred' });
  // The text is unchanged, but another host means another entry, which costs the third call.
  await suggest({ title: 'Starred', url: 'https://example.com' });
  expect(model.requests).toHaveLength(3);
});

test('a rate limit pauses calls for two minutes, but not what is known by its title', async () => {
  const { model, suggest } = await setUp(
    propose(idea('Known')),
    apiError(429, 'rate_limit_error', 'Slow down'),
  );
  await suggest();
  // 'second' receives the 429 and 'third' is stopped by the cooldown it started. Both report the
  // same failure, but only one request goes out.
  for (const bundleId of ['second', 'third'])
    expect((await suggest({ bundleId })).debug).toMatchObject({
      path: 'static-screen',
      llmError: 'rate_limited',
    });
  expect((await suggest()).suggestions).toMatchObject([{ title: 'Known' }]);
  expect(model.requests).toHaveLength(2);
  // Exactly the length of the cooldown, after which no time remains and the call goes through.
  skipAhead(120_000);
  expect((await suggest({ bundleId: 'third' })).debug.path).toBe('llm-screen');
});

// Of the five in the first case, B fails for its empty prompt and the limit of three then cuts E,
// which leaves A, C and D.
test.each([
  [
    'junk among four',
    propose(idea('A'), { ...idea('B'), prompt: '' }, idea('C'), idea('D'), idea('E')),
    'ACD',
    undefined,
  ],
  ['only junk', propose('junk'), '', 'invalid'],
  ['no tool call', 'Just text', '', 'invalid'],
  ['a server error', apiError(500, 'api_error', 'Down'), '', 'unavailable'],
])('an answer with %s', async (_name, reply, titles, llmError) => {
  const { suggestions, debug } = await (await setUp(reply)).suggest();
  expect([suggestions.map(({ title }) => title).join(''), debug.llmError]).toEqual([titles, llmError]);
});

test('offers to connect the application in front, once, and only while it is not connected', () => {
  const gmail = [{ slug: 'gmail', name: 'Gmail' }];
  const titles = (...args: Parameters<typeof composeBackendSuggestions>) =>
    composeBackendSuggestions(...args).map(({ title }) => title);
  expect(titles([idea('A')], INBOX, gmail)).toEqual(['Connect Gmail to Ostral', 'A']);
  expect(titles([idea('A')], INBOX, [])).toEqual(['A']);
  // The host merely begins with Gmail's, so no offer to connect may appear.
  expect(titles([idea('A')], { ...INBOX, url: 'https://mail.google.com.evil.example' }, gmail)).toEqual([
    'A',
  ]);
  // The model already proposes this integration, so its own card stands and no second offer is
  // added.
  expect(titles([{ ...idea('Own'), kind: 'integration', integrationSlug: 'gmail' }], INBOX, gmail)).toEqual([
    'Own',
  ]);
});
