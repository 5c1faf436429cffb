/*
 * Checks which secret each of six connection types yields and how it is to be sent. Every stubbed
 * source returns its own value, so the expected value also shows where the secret was read.
 */
import type { LlmAuthType } from '@ostral/core/llm-connections/llm-connection';
import { expect, test } from 'vitest';
import { resolveAnthropicConnectionAuth } from './connection-auth';

const credentials = {
  getAuth: async () => ({ value: 'jwt' }),
  getLlmOAuth: async () => ({ accessToken: 'stored' }),
  getLlmApiKey: async () => 'key',
};

test.each<[LlmAuthType, object | null]>([
  ['managed', { kind: 'apiKey', value: 'jwt', useOauthBetas: false }],
  ['oauth', { kind: 'authToken', value: 'stored', useOauthBetas: true }],
  ['api_key', { kind: 'apiKey', value: 'key', useOauthBetas: false }],
  ['api_key_with_endpoint', { kind: 'authToken', value: 'key', useOauthBetas: false }],
  ['environment', null],
  ['none', null],
])('a connection of type %s is sent as %j', async (authType, expected) => {
  // All rows share one custom base URL, so api_key and api_key_with_endpoint differ by type alone.
  const connection = {
    slug: 's',
    name: 'S',
    providerType: 'anthropic',
    authType,
    baseUrl: 'https://example.com',
    createdAt: 0,
  } as const;
  expect(
    await resolveAnthropicConnectionAuth(connection, credentials, {
      // Yielding null makes the oauth row fall back to the stored token.
      resolveOauthAccessToken: async () => null,
    }),
  ).toEqual(expected);
});
