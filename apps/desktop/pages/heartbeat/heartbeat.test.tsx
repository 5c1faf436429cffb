/*
 * Tests the heartbeat's settings writes, sidebar entry state and brief against a faked main
 * process. The write tests seed the data store, write through `fieldWriter` or
 * `updateHeartbeatSettings`, let pending work settle and then look at what was sent. The brief
 * tests build a brief from review items and check it either as data or as the rendered card.
 */
import { fail, ok } from '@ostral/contract/envelope';
import type { HeartbeatSettings } from '@ostral/core/heartbeat/heartbeat-settings';
import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import { type ReviewItem, reviewItemText } from '@ostral/core/tasks/review-item';
import { act, fireEvent, screen } from '@testing-library/react';
import { MotionGlobalConfig } from 'motion/react';
import { expect, test, vi } from 'vitest';
import { useDataStore } from '../stores/data/data-state';
import { installMainProcess, settle } from '../stores/main-process.fixture';
import { render } from '../ui/render.fixture';
import { buildHeartbeatBrief } from './brief/heartbeat-brief';
import { HeartbeatBriefCard } from './brief/heartbeat-brief-card';
import { COMPANION_SPRITES } from './companion/companion-sprites';
import { deriveEntryState } from './sidebar/entry-state';
import {
  fieldWriter,
  flushFieldWriters,
  setGlobal,
  updateHeartbeatSettings,
  withUnsavedFields,
} from './write-settings';

// Animations jump to their end, so the card tests need not wait for one before they look for text.
MotionGlobalConfig.skipAnimations = true;

/**
 * Workspace "on" is enabled and "off" is explicitly disabled. An id such as "new", in neither
 * place, stands for a workspace that was never set up.
 */
const settings: HeartbeatSettings = {
  global: {},
  workspaceIds: ['on'],
  workspaceOverrides: { off: { explicitlyDisabled: true } },
  introSeen: false,
  updatedAt: '2025-01-01',
  defaults: { cron: '', prompt: '', maxSessions: 10, spriteId: 'cat_1', spriteName: 'Beans' },
};

const app = (name: string): IntegrationListItem => ({
  id: name,
  name,
  provider: name,
  icon: '',
  status: 'connected',
  category: '',
  keywords: [],
  type: 'mcp',
  connectedAccounts: [{ id: `${name}-account`, accountIndex: 0, state: 'connected' }],
});

/**
 * The title doubles as the id, so expectations can list items by title. `sourceId` has to equal
 * the id of a connected account, such as "Mail-account", for the item to fall under that app.
 */
const fyi = (title: string, sourceId: string | null, createdAt = '2025-01-01'): ReviewItem => ({
  id: title,
  title,
  sourceId,
  createdAt,
  workspaceId: 'on',
  source: '',
  kind: '',
  body: `All about ${title}`,
  slackDetails: null,
  status: 'unread',
});

// `look` puts an empty string where a picture file is missing, so a single absent GIF fails this
// test.
test('every look has its four pictures', () => {
  expect([...COMPANION_SPRITES.values()].flatMap(Object.values)).not.toContain('');
});

test('a second write waits for the first and builds on its result', async () => {
  // Reading the settings fails here, so the second write can get the first one's result only from
  // the reply to the update. That reply carries January 2, while the seeded record has January 1.
  const main = installMainProcess({
    'heartbeatSettings.update': (params) => ok({ ...params, updatedAt: '2025-01-02' }),
    'heartbeatSettings.get': () => fail('provider_unavailable', 'Offline'),
  });
  useDataStore.setState({ heartbeatSettings: settings });
  updateHeartbeatSettings(setGlobal({ spriteId: 'fox_1' }));
  fieldWriter('spriteName').afterPause(setGlobal({ spriteName: 'Kale' }));
  flushFieldWriters();
  await settle();
  expect(main.sent('heartbeatSettings.update')[1]).toMatchObject({
    global: { spriteId: 'fox_1', spriteName: 'Kale' },
    updatedAt: '2025-01-02',
  });
});

test('a text that could not be saved is, once the page is left or opened again', async () => {
  const main = installMainProcess({
    'heartbeatSettings.update': () => fail('internal', 'The disk is full'),
  });
  useDataStore.setState({ heartbeatSettings: settings });
  fieldWriter('spriteName').now(setGlobal({ spriteName: 'Kale' }));
  await settle();
  expect(withUnsavedFields(settings)).toMatchObject({ global: { spriteName: 'Kale' } });
  await flushFieldWriters();
  // `toMatchObject` also compares the length of an array, so this proves exactly two sends: the
  // one that failed and the one made by the flush.
  expect(main.sent('heartbeatSettings.update')).toMatchObject([
    { global: { spriteName: 'Kale' } },
    { global: { spriteName: 'Kale' } },
  ]);
});

test('an edit that failed does not come back over the next one', async () => {
  const replies = [fail('internal', 'The disk is full')];
  // The single failure is popped by the first update, and later ones find the list empty and
  // succeed. "Kale" therefore fails and "Fig" is saved, and the flush must not send "Kale" again
  // after it.
  const main = installMainProcess({ 'heartbeatSettings.update': (params) => replies.pop() ?? ok(params) });
  useDataStore.setState({ heartbeatSettings: settings });
  for (const spriteName of ['Kale', 'Fig']) fieldWriter('spriteName').now(setGlobal({ spriteName }));
  await settle();
  await flushFieldWriters();
  expect(main.sent('heartbeatSettings.update').at(-1)).toMatchObject({ global: { spriteName: 'Fig' } });
});

// The columns are workspace id, supported app, loaded, expected state and expected tutorial. "off"
// counts as active although it is disabled, since it has been set up before. With `loaded` false
// the tutorial is null, as it is not yet known whether apps are there.
test.each([
  ['new', false, true, 'needs_supported_app', 'no_required_apps'],
  ['new', true, true, 'setup_pending', 'apps_connected'],
  ['off', false, true, 'active', 'no_required_apps'],
  ['on', false, false, 'active', null],
  ['on', true, true, 'active', 'apps_connected'],
])(
  'the entry of workspace "%s" (app %s, loaded %s) is %s',
  (id, hasSupportedApp, loaded, activationState, tutorial) => {
    expect(deriveEntryState(settings, id, { hasSupportedApp, loaded })).toEqual({
      activationState,
      tutorial,
    });
  },
);

test('FYIs are grouped in the order of the apps, the newest first', () => {
  const items = [
    fyi('stray', null),
    fyi('old', 'Mail-account'),
    fyi('new', 'Mail-account', '2025-02-01'),
    fyi('chat', 'Slack-account'),
  ];
  // Slack is passed before Mail although the mail items come first, so the order of the sections
  // must come from the apps. The item without a source ends up last, under "Other".
  const { fyiSections } = buildHeartbeatBrief('on', null, items, [app('Slack'), app('Mail')]);
  expect(fyiSections.map((section) => [section.name, ...section.items.map(({ id }) => id)])).toEqual([
    ['Slack', 'chat'],
    ['Mail', 'new', 'old'],
    ['Other', 'stray'],
  ]);
});

test('an FYI of another day says from when it is, since its "tomorrow" counts from then', () => {
  installMainProcess();
  // Noon UTC is still March 5 from UTC-12 to UTC+11, which keeps the expected date stable across
  // those time zones. The second item is from today and must add no time element.
  const items = [
    fyi('Huber comes tomorrow', null, '2025-03-05T12:00:00Z'),
    fyi('Lunch is late', null, new Date().toISOString()),
  ];
  render(<HeartbeatBriefCard brief={buildHeartbeatBrief('on', null, items, [])} />);
  fireEvent.click(screen.getByText('Other'));
  expect(screen.getAllByRole('time').map(({ textContent }) => textContent)).toEqual(['Mar 5, 2025']);
  expect(reviewItemText(items[0]!)).toContain('Found on Wednesday, March 5, 2025.');
});

test('a todo is drafted only once its FYI is dismissed, and a later brief is marked as new', async () => {
  // The first dismissal fails and the second succeeds. The loop below clicks twice and expects 0
  // drafts, then 1.
  const replies = [fail('provider_unavailable', 'Offline'), ok()];
  installMainProcess({ 'reviewItems.run': () => replies.shift() ?? ok() });
  const onDraft = vi.fn();
  const brief = buildHeartbeatBrief('on', null, [fyi('Build is green', null)], []);
  const { rerender } = render(
    <HeartbeatBriefCard brief={brief} triageCount={2} onReviewItemTodoDraft={onDraft} />,
  );
  screen.getByText('1 FYI · 2 triage items');
  fireEvent.click(screen.getByText('Other'));
  fireEvent.click(screen.getByRole('button', { name: 'Build is green' }));
  screen.getByText('All about Build is green');
  for (const drafts of [0, 1]) {
    fireEvent.click(screen.getByText('Add todo'));
    await act(settle);
    expect(onDraft).toHaveBeenCalledTimes(drafts);
  }

  // The "New" mark is looked for on the collapsed card: absent for the brief already seen, present
  // once a brief with another `generatedAt` arrives.
  fireEvent.click(screen.getByRole('button', { name: 'Collapse brief' }));
  expect(screen.queryByText('New')).toBeNull();
  rerender(<HeartbeatBriefCard brief={{ ...brief, generatedAt: '2025-03-01' }} />);
  screen.getByText('New');
});
