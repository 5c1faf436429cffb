import { startEmptyBackend } from '@ostral/testkit/local-backend';
import { expect, test } from 'vitest';

const ENDPOINTS = [
  'login',
  'seed-referrals',
  'clear-current-referral',
  'create-alt-referral',
  'seed-task',
  'seed-action-card',
];

test.each([
  { testSecret: undefined, secret: undefined, status: 401 },
  { testSecret: '', secret: '', status: 401 },
  { testSecret: 'right', secret: undefined, status: 403 },
  { testSecret: 'right', secret: 'wrong', status: 403 },
])('a backend with the secret $testSecret refuses $secret', async ({ testSecret, secret, status }) => {
  const { url, context } = await startEmptyBackend({ testSecret });
  for (const endpoint of ENDPOINTS) {
    const answer = await fetch(`${url}/auth/test-${endpoint}`, {
      method: 'POST',
      body: JSON.stringify({ secret }),
    });
    expect([endpoint, answer.status]).toEqual([endpoint, status]);
  }
  expect(context.accounts.find()).toBeUndefined();
});
