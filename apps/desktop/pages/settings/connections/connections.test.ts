import type { LlmConnectionWithStatus } from '@ostral/core/llm-connections/llm-connection';
import {
  SAIL_BASE_URL,
  SAIL_DEFAULT_MODEL,
  SAIL_MODELS,
} from '@ostral/core/llm-connections/provider-presets';
import { expect, test } from 'vitest';
import { authIssueLabel, connectionStatusLine } from './connection-status';
import { initialSetupState, keySetupOf, keyTestOf, setupReducer } from './setup-state';

function connection(fields: Partial<LlmConnectionWithStatus>): LlmConnectionWithStatus {
  return {
    slug: 'work',
    name: 'Work',
    providerType: 'anthropic',
    authType: 'api_key',
    createdAt: 0,
    isAuthenticated: true,
    isDefault: false,
    ...fields,
  };
}

test.each<[Partial<LlmConnectionWithStatus>, string, string | undefined]>([
  [{}, 'Anthropic API · api.anthropic.com', undefined],
  [{ providerType: 'anthropic_compat', baseUrl: 'not a url' }, 'Anthropic Compatible · not a url', undefined],
  [
    { authType: 'oauth', isAuthenticated: false, authError: 'Expired.' },
    'Anthropic Subscription · Expired.',
    'Expired',
  ],
  [
    { isAuthenticated: false, authError: 'Expired.' },
    'Anthropic API · api.anthropic.com · Expired.',
    'Auth issue',
  ],
  [{ authError: 'API key missing.' }, 'Anthropic API · api.anthropic.com', 'Missing key'],
])('describes the connection %j', (fields, line, issue) => {
  expect(connectionStatusLine(connection(fields), { state: 'idle' })).toBe(line);
  expect(authIssueLabel(connection(fields))).toBe(issue);
});

test('a key is stored for the host that it was tested at', () => {
  const opened = initialSetupState(connection({ baseUrl: 'https://proxy.example', models: ['one', 'two'] }));
  expect(keyTestOf(opened)).toMatchObject({ baseUrl: 'https://proxy.example', models: ['one', 'two'] });

  const cleared = { ...opened, apiKey: ' key ', baseUrl: ' ' };
  expect(keyTestOf(cleared)).toEqual({ apiKey: 'key' });
  expect(keySetupOf(cleared)).toEqual({ slug: 'work', name: 'Work', credential: 'key', baseUrl: '' });
});

test('a key entered for a managed connection makes a new one, away from the proxy', () => {
  const opened = initialSetupState(connection({ authType: 'managed', baseUrl: 'https://backend.example' }));
  expect(keySetupOf(setupReducer(opened, { type: 'set-method', method: 'api_key' }))).toMatchObject({
    slug: expect.stringMatching(/^anthropic-api-\d+$/),
    baseUrl: '',
  });
});

test('a Sail key is tested with one model and saved with all', () => {
  const typed = { ...initialSetupState(undefined), apiKey: 'sk-ant' };
  const state = setupReducer(typed, { type: 'set-method', method: 'sail' });
  expect(keyTestOf(state)).toEqual({ apiKey: '', baseUrl: SAIL_BASE_URL, models: [SAIL_DEFAULT_MODEL] });
  expect(keySetupOf(state)).toMatchObject({
    name: 'Sail',
    models: SAIL_MODELS,
    defaultModel: SAIL_DEFAULT_MODEL,
  });

  const left = setupReducer(state, { type: 'set-method', method: 'pick' });
  expect(left).toMatchObject({ name: '', baseUrl: '' });
  const stored = connection({ slug: 'sail-1', baseUrl: SAIL_BASE_URL, defaultModel: 'openai/gpt-oss-120b' });
  expect(keySetupOf(initialSetupState(stored))).not.toHaveProperty('defaultModel');
});
