/*
 * Runs the configuration accessors against a real config file in a fresh folder. Most tests first
 * write a config with putConfig, then go through the public functions and check both the returned
 * values and what a later read gives. The cases centre on defaults, on values that are corrected
 * when read or written, and on references that must keep pointing at something that exists.
 */
import { expect, test, vi } from 'vitest';
import { getCredentialManager } from '../credentials/manager';
import { loadStoredConfig } from './config-file';
import { connection, putConfig, useFreshConfigFolder } from './config-folder.fixture';
import { getLocalMcpServerFeatureGateEnabled, getTasksAlphaEnabled } from './feature-gates';
import {
  addLlmConnection,
  deleteLlmConnection,
  getDefaultLlmConnection,
  getLlmConnection,
  migrateOrphanedDefaultConnections,
  updateLlmConnection,
} from './llm-connections';
import { reconcileLocalVapiSelection } from './phone-settings';
import { getSetting, setSetting } from './settings';
import { consumePreUpdateStartedAt } from './update-markers';
import { validateConfig } from './validate-config';

useFreshConfigFolder();

test('getters give their defaults before anything was ever written, and stored values after', () => {
  // No config file exists yet, so this write is dropped and the getter below still gives the
  // default, true.
  setSetting('notificationsEnabled', false);
  expect([getSetting('notificationsEnabled'), getSetting('defaultEffort'), getSetting('zoomLevel')]).toEqual([
    true,
    'medium',
    1,
  ]);

  putConfig();
  setSetting('notificationsEnabled', false);
  // The elements are evaluated from left to right: 10 is corrected to 3 on writing, and the read
  // after it finds the 3 that was stored.
  expect([getSetting('notificationsEnabled'), setSetting('zoomLevel', 10), getSetting('zoomLevel')]).toEqual([
    false,
    3,
    3,
  ]);
});

test('a legacy dictation shortcut is replaced when read', () => {
  putConfig({ dictationToggleShortcut: ' Right-Alt+M ' });
  expect(getSetting('dictationToggleShortcut')).toBe('ctrl+m');
  expect(loadStoredConfig()?.dictationToggleShortcut).toBe('ctrl+m');
});

test('a stored value of the wrong kind reads as the default', () => {
  putConfig({
    spellCheck: 'yes',
    zoomLevel: '2',
    dictationToggleShortcut: 5,
    vapiAssistantId: 5,
    themeMode: null,
  });
  const keys = [
    'spellCheck',
    'zoomLevel',
    'dictationToggleShortcut',
    'vapiAssistantId',
    'themeMode',
  ] as const;
  expect(keys.map(getSetting)).toEqual([false, 1, 'ctrl+m', undefined, 'system']);
});

test('an update marker is given once', () => {
  // Zero is a valid time, so the marker must be told apart from a missing one by undefined and not
  // by truthiness.
  putConfig({ preUpdateStartedAt: 0 });
  expect([consumePreUpdateStartedAt(), consumePreUpdateStartedAt()]).toEqual([0, null]);
});

// A stored boolean wins over the variable. The text 'true' is no boolean, so in the last row the
// variable decides.
test.each([
  [true, '0', true],
  [false, '1', true],
  ['true', 'true', false],
])('a gate stored as %j with the variable %j is %j', (tasksAlphaEnabled, variable, expected) => {
  putConfig({ tasksAlphaEnabled });
  vi.stubEnv('OSTRAL_TASKS_ALPHA', variable);
  expect(getTasksAlphaEnabled()).toBe(expected);
  // Only the tasks server follows this gate; the session server stays enabled in every row.
  expect(['tasks', 'session'].map(getLocalMcpServerFeatureGateEnabled)).toEqual([expected, true]);
});

test('the Vapi selection follows what the platform offers', () => {
  // The number 'gone' is not on offer and is dropped, while ' b ' matches 'b' once trimmed.
  putConfig({ vapiPhoneNumberId: 'gone', vapiAssistantId: ' b ' });
  expect(reconcileLocalVapiSelection({ phoneNumberIds: [], assistantIds: ['a', 'b'] })).toEqual({
    assistantId: 'b',
  });

  // An empty assistant id is kept as it is, although two assistants are on offer.
  setSetting('vapiAssistantId', '');
  expect(reconcileLocalVapiSelection({ phoneNumberIds: ['p'], assistantIds: ['a', 'b'] })).toEqual({
    phoneNumberId: 'p',
    assistantId: '',
  });
});

test('the default connection always names an existing one', () => {
  // The default starts out dangling, and the migration points it at 'a'. The second 'b' is refused
  // because its slug is taken.
  putConfig({ llmConnections: [connection('a')], defaultLlmConnection: 'gone' });
  migrateOrphanedDefaultConnections();
  expect([addLlmConnection(connection('b')), addLlmConnection(connection('b'))]).toEqual([true, false]);
  expect(getDefaultLlmConnection()).toBe('a');
  deleteLlmConnection('a');
  expect(getDefaultLlmConnection()).toBe('b');
  deleteLlmConnection('b');
  // The member has to vanish altogether, since the validation schema allows it to be absent but
  // not null.
  expect(loadStoredConfig()).not.toHaveProperty('defaultLlmConnection');
});

test('deleting a connection deletes its key', async () => {
  putConfig({ llmConnections: [connection('keyed')] });
  await getCredentialManager().setLlmApiKey('keyed', 'secret');
  deleteLlmConnection('keyed');
  // deleteLlmConnection is not awaited, so the key may disappear a little later.
  await expect.poll(() => getCredentialManager().getLlmApiKey('keyed')).toBeNull();
});

test('null clears an optional member of a connection and leaves the file valid', () => {
  putConfig({ llmConnections: [connection('a', { baseUrl: 'https://example.com', defaultModel: 'm' })] });
  // The name is required, so null leaves it unchanged, while baseUrl is removed.
  updateLlmConnection('a', { name: null, baseUrl: null });
  expect(getLlmConnection('a')).toEqual(connection('a', { defaultModel: 'm' }));
  expect(validateConfig().valid).toBe(true);
});
