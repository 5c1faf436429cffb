/*
 * Checks when analytics may send, what an event carries, and which rule wins in the classifiers.
 * start replaces the running state with one around a fake client, but the signed-in user is
 * separate module state that start leaves alone.
 */
import { expect, test, vi } from 'vitest';
import { initAnalytics, setAuthenticatedUserFromJwt, track } from './analytics';
import { classifyErrorCategory, classifyIntent, messageLengthBucket } from './classifiers';

/**
 * The defaults describe a build that does send, so each silent case has to change just one
 * condition.
 */
function start({ isPackaged = true, env = {}, token = 'project' }) {
  const client = { track: vi.fn(), updateProfile: vi.fn(), flush: async () => {} };
  initAnalytics({ version: '1.0.0', platform: 'linux', isPackaged }, env, () => client, token);
  return client;
}

test.each([
  ['unpackaged', { isPackaged: false }],
  ['without a token', { token: '' }],
  ['opted out', { env: { OSTRAL_DISABLE_TELEMETRY: '1' } }],
])('sends nothing when %s', (_case, build) => {
  const client = start(build);
  track('desktop_app_opened');
  expect(client.track).not.toHaveBeenCalled();
});

test('names the signed-in user and drops what could hold content or secrets', () => {
  const client = start({});
  const uuid = '0190a8f2-7c3e-7a41-8b6d-2f1e5c9d4a70';
  setAuthenticatedUserFromJwt(
    `e30.${Buffer.from(JSON.stringify({ user_id: uuid })).toString('base64url')}.x`,
  );

  // The banned pattern wants "token" at the end of the name, so access_token is dropped while
  // input_tokens stays.
  track('event', { prompt_text: 'x-ray', file_path: 'x-ray', access_token: 'x-ray', input_tokens: 3 });

  expect(client.track).toHaveBeenCalledWith(
    'event',
    expect.objectContaining({ input_tokens: 3, distinct_id: `user_${uuid}` }),
  );
  expect(JSON.stringify(client.track.mock.calls)).not.toContain('x-ray');
});

test('classifies by the first rule that applies', () => {
  const turns = [[], ['Read', 'Grep'], ['Read', 'WebSearch'], ['mcp__gmail__send'], ['mcp__crm__find']];
  expect(turns.map(classifyIntent)).toEqual([
    'question_answer',
    'file_operation',
    'research',
    'email',
    'app_interaction',
  ]);
  // The lower-cased message contains "overloaded", and rate_limit stands before api in the list,
  // so it wins although service_error is a name under api.
  expect(classifyErrorCategory({ name: 'service_error', message: 'Overloaded' })).toBe('rate_limit');
  expect([10, 11, 1000, 1001].map(messageLengthBucket)).toEqual(['0-10', '11-50', '501-1000', '1001+']);
});
