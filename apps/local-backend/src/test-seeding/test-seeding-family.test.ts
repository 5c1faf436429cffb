/*
 * Starts local backends and posts to their test-seeding endpoints. One table of cases checks that
 * each listed endpoint refuses a missing or wrong secret and that no account results. The other
 * test seeds four tasks in turn and compares their readiness and source with the accounts that the
 * store then lists.
 */
import { todoTaskSchema } from '@ostral/core/tasks/task';
import { startEmptyBackend, startSignedInBackend } from '@ostral/testkit/local-backend';
import { expect, test } from 'vitest';
import { z } from 'zod';
import { AppAccounts } from '../connectors/app-account-store';

const ENDPOINTS = [
  'login',
  'seed-referrals',
  'clear-current-referral',
  'create-alt-referral',
  'seed-task',
  'seed-action-card',
];

// With a falsy testSecret the family registers no routes, so the 401 is the backend's answer to a
// path outside it. The 403 comes from the family's own comparison. JSON.stringify drops an
// undefined secret, so that case sends an empty object.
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
    // The endpoint stands on both sides so that a failure shows which one answered wrongly.
    expect([endpoint, answer.status]).toEqual([endpoint, status]);
  }
  expect(context.accounts.find()).toBeUndefined();
});

test('a seeded task keeps its readiness and comes from the account that it names', async () => {
  const secret = 'right';
  const { send, workspaceId, context } = await startSignedInBackend({ testSecret: secret });
  async function seed(fields: object) {
    const answer = await send('POST', '/auth/test-seed-task', {
      secret,
      workspaceId,
      title: 'Pay',
      ...fields,
    });
    return z.object({ data: todoTaskSchema }).parse(await answer.json()).data;
  }

  // Order matters here: the second call connects "Work", the third connects "Home", and the fourth
  // finds that "Home" again. Three calls that name a source therefore leave two accounts.
  const tasks = [
    await seed({ description: 'By Friday' }),
    await seed({ description: 'By Friday', goalReady: false, sourceSlug: 'gmail', sourceLabel: 'Work' }),
    await seed({ goalReady: true, sourceSlug: 'gmail', sourceLabel: 'Home' }),
    await seed({ sourceSlug: 'gmail', sourceLabel: 'Home' }),
  ];
  const accounts = new AppAccounts(context.db, workspaceId, 'gmail').list();
  expect(accounts.map(({ accountLabel }) => accountLabel)).toEqual(['Work', 'Home']);
  const [work, home] = accounts.map(({ id }) => id);
  expect(tasks).toMatchObject([
    { goalReady: true, sourceId: null },
    { goalReady: false, sourceId: work },
    { goalReady: true, sourceId: home },
    { goalReady: false, sourceId: home },
  ]);
});
