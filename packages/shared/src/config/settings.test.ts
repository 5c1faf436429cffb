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
import {
  getDefaultEffort,
  getDictationToggleShortcut,
  getNotificationsEnabled,
  getZoomLevel,
  setDefaultContextWindowBeforeCompaction,
  setNotificationsEnabled,
  setZoomLevel,
} from './settings';
import { consumePreUpdateStartedAt } from './update-markers';
import { validateConfig } from './validate-config';

useFreshConfigFolder();

test('getters give their defaults before anything was ever written, and stored values after', () => {
  setNotificationsEnabled(false);
  expect([getNotificationsEnabled(), getDefaultEffort(), getZoomLevel()]).toEqual([true, 'medium', 1]);

  putConfig();
  setNotificationsEnabled(false);
  expect([getNotificationsEnabled(), setZoomLevel(10), getZoomLevel()]).toEqual([false, 3, 3]);
});

test('a legacy dictation shortcut is replaced when read', () => {
  putConfig({ dictationToggleShortcut: ' Right-Alt+M ' });
  expect(getDictationToggleShortcut()).toBe('ctrl+m');
  expect(loadStoredConfig()?.dictationToggleShortcut).toBe('ctrl+m');
});

test('only an allowed compaction window is stored', () => {
  putConfig({ defaultContextWindowBeforeCompaction: 250_000 });
  expect(() => setDefaultContextWindowBeforeCompaction(300_000)).toThrow(
    'Invalid defaultContextWindowBeforeCompaction: 300000',
  );
  setDefaultContextWindowBeforeCompaction(null);
  expect(loadStoredConfig()).not.toHaveProperty('defaultContextWindowBeforeCompaction');
});

test('an update marker is given once', () => {
  putConfig({ preUpdateStartedAt: 0 });
  expect([consumePreUpdateStartedAt(), consumePreUpdateStartedAt()]).toEqual([0, null]);
});

test.each([
  [true, '0', true],
  [false, '1', true],
  ['true', 'true', false],
])('a gate stored as %j with the variable %j is %j', (tasksAlphaEnabled, variable, expected) => {
  putConfig({ tasksAlphaEnabled });
  vi.stubEnv('OSTRAL_TASKS_ALPHA', variable);
  expect(getTasksAlphaEnabled()).toBe(expected);
  expect(['tasks', 'session'].map(getLocalMcpServerFeatureGateEnabled)).toEqual([expected, true]);
});

test('the Vapi selection follows what the platform offers', () => {
  putConfig({ vapiPhoneNumberId: 'gone', vapiAssistantId: ' b ' });
  expect(reconcileLocalVapiSelection({ phoneNumberIds: [], assistantIds: ['a', 'b'] })).toEqual({
    assistantId: 'b',
  });
});

test('the default connection always names an existing one', () => {
  putConfig({ llmConnections: [connection('a')], defaultLlmConnection: 'gone' });
  migrateOrphanedDefaultConnections();
  expect([addLlmConnection(connection('b')), addLlmConnection(connection('b'))]).toEqual([true, false]);
  expect(getDefaultLlmConnection()).toBe('a');
  deleteLlmConnection('a');
  expect(getDefaultLlmConnection()).toBe('b');
  deleteLlmConnection('b');
  expect(loadStoredConfig()).not.toHaveProperty('defaultLlmConnection');
});

test('deleting a connection deletes its key', async () => {
  putConfig({ llmConnections: [connection('keyed')] });
  await getCredentialManager().setLlmApiKey('keyed', 'secret');
  deleteLlmConnection('keyed');
  await expect.poll(() => getCredentialManager().getLlmApiKey('keyed')).toBeNull();
});

test('null clears an optional member of a connection and leaves the file valid', () => {
  putConfig({ llmConnections: [connection('a', { baseUrl: 'https://example.com', defaultModel: 'm' })] });
  updateLlmConnection('a', { name: null, baseUrl: null });
  expect(getLlmConnection('a')).toEqual(connection('a', { defaultModel: 'm' }));
  expect(validateConfig().valid).toBe(true);
});
