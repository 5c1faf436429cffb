/*
 * Pins down the heartbeat's rules as pure functions: how settings are layered, what turning a
 * workspace on or off does to the record, which integrations count, when a cached record gives way
 * and how a prompt template is filled in. The cases share one set of defaults and one `empty`
 * record, which they spread into new objects instead of changing.
 */
import { expect, test } from 'vitest';
import { type HeartbeatSettings, shouldReplaceCachedHeartbeatSettings } from './heartbeat-settings';
import {
  findUnknownCondition,
  type HeartbeatPromptVariables,
  renderHeartbeatPromptTemplate,
} from './prompt-template';
import { resolveHeartbeatSettings } from './resolve-settings';
import { isHeartbeatSupportedIntegration } from './supported-integrations';
import {
  disableHeartbeatWorkspace,
  enableHeartbeatWorkspace,
  shouldAutoActivateHeartbeatWorkspace,
} from './workspace-activation';

const defaults = {
  cron: 'default',
  prompt: 'default',
  tasksPrompt: 'tasks',
  maxSessions: 10,
  spriteId: 'cat_1',
  spriteName: 'Beans',
};
const empty: HeartbeatSettings = {
  global: {},
  workspaceIds: [],
  workspaceOverrides: {},
  introSeen: true,
  defaults,
};

test('a value comes from the override, else the global settings, else the defaults', () => {
  // Null values and texts of nothing but whitespace stand here for "not chosen", so each must fall
  // through to the next layer.
  const settings = {
    ...empty,
    global: { cron: 'global', maxSessions: null, spriteName: ' ' },
    workspaceOverrides: { a: { cron: null, prompt: 'own' }, b: { prompt: ' \n' } },
  };
  expect(resolveHeartbeatSettings(settings, 'b', defaults)).toMatchObject({
    prompt: 'default',
    spriteName: 'Beans',
  });
  expect(resolveHeartbeatSettings(settings, 'a', defaults)).toMatchObject({
    cron: 'global',
    prompt: 'own',
    maxSessions: 10,
    model: 'claude-opus-4-7',
  });
  expect(resolveHeartbeatSettings(settings, 'a', defaults, 'tasks').prompt).toBe('tasks');
  // Without a tasks prompt the variant falls back to the default prompt, not to the "own" prompt
  // of workspace "a".
  expect(resolveHeartbeatSettings(settings, 'a', { ...defaults, tasksPrompt: null }, 'tasks').prompt).toBe(
    'default',
  );
});

test('only the first workspace brings the introduction back, and one turned off stays off', () => {
  const first = enableHeartbeatWorkspace(empty, 'a');
  expect(first.introSeen).toBe(false);
  // `introSeen` is set by hand, because enabling "a" has just reset it. The second workspace must
  // leave it true.
  const both = enableHeartbeatWorkspace({ ...first, introSeen: true }, 'b');
  expect(both).toMatchObject({ workspaceIds: ['a', 'b'], introSeen: true });

  const off = disableHeartbeatWorkspace(both, 'b');
  expect(shouldAutoActivateHeartbeatWorkspace(off, 'b')).toBe(false);
  // The override of "b" held nothing but the mark, so enabling removes the whole entry, and "b"
  // returns to the end of the list, where it was before.
  expect(enableHeartbeatWorkspace(off, 'b')).toEqual(both);
});

test('further accounts of a supported app count', () => {
  // An account number starts at 1, so "gmail-0" is looked up as it stands and is not found.
  expect(['gmail', 'gmail-2', 'gmail-0', 'zoom'].map(isHeartbeatSupportedIntegration)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

// Equal versions replace the held record. An incoming record without a version parses to NaN, and
// a comparison with NaN is false.
test.each([
  [null, null, true],
  ['2025-01-02', '2025-01-02', true],
  ['2025-01-02', '2025-01-01', false],
  ['2025-01-02', null, false],
])('a record of %s gives way to one of %s: %s', (held, incoming, replaces) => {
  expect(
    shouldReplaceCachedHeartbeatSettings({ ...empty, updatedAt: held }, { ...empty, updatedAt: incoming }),
  ).toBe(replaces);
});

/**
 * The transcript carries "$&", which a plain replacement string would expand, and a placeholder
 * with a known name. Both must come out untouched.
 */
const variables: HeartbeatPromptVariables = {
  workspaceId: 'w',
  memoryPath: '',
  contactsPath: '',
  sessionTranscripts: '$& {connectedApps}',
  connectedApps: 'apps',
  slackDiscoveryRules: '',
  slackWorkspacesBlock: '',
  mobileLogPendingCount: '',
  lastRun: '',
};

// "{constructor}" would be filled in if names were looked up on an object with inherited
// properties. In the last case the Windows line endings keep the block from matching, so its
// unknown condition raises no error.
test.each([
  [
    '<!-- @if workspaceId -->\n{workspaceId}\n<!-- @endif -->\n<!-- @if lastRun -->\nno\n<!-- @endif -->\n',
    'w\n',
  ],
  ['{sessionTranscripts} {unknown} {constructor}', '$& {connectedApps} {unknown} {constructor}'],
  ['<!-- @if foo -->\r\nx<!-- @endif -->\r\n', '<!-- @if foo -->\r\nx<!-- @endif -->\r\n'],
])('renders %j', (template, text) => {
  expect(renderHeartbeatPromptTemplate(template, variables)).toBe(text);
});

test('refuses a condition on an unknown name', () => {
  // A known condition comes first, so the search has to go past it to find "foo".
  const unknown = '<!-- @if lastRun -->\n<!-- @endif -->\n<!-- @if foo -->\n<!-- @endif -->\n';
  expect(findUnknownCondition(unknown)).toBe('foo');
  expect(() => renderHeartbeatPromptTemplate(unknown, variables)).toThrow(
    'unknown heartbeat prompt conditional: @if foo',
  );
});
