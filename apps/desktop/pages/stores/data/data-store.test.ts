/*
 * Tests the data store's fetching against a fake main process, and the view expressions on their
 * own. Held answers let a test act while a request is still open, and the record of sent requests
 * shows how many fetches an action caused.
 */
import { fail, ok } from '@ostral/contract/envelope';
import { expect, onTestFinished, test } from 'vitest';
import { heldAnswer, installMainProcess, settle } from '../main-process.fixture';
import { useDataStore } from './data-state';
import { dataStore, mutateResource } from './data-store';
import { compileViewExpression } from './view-expression';

test('invalidations during a fetch cause exactly one more', async () => {
  const labels = heldAnswer();
  const main = installMainProcess({ 'labels.list': labels.answer });
  dataStore.onWorkspaceChange('one');
  // The workspace change has already started a fetch, so these three calls collapse into one
  // follow-up, making two requests in all.
  for (let count = 0; count < 3; count++) void dataStore.invalidate('labels');
  await labels.release(ok([{ id: 'old' }]));
  await labels.release(ok([{ id: 'new' }]));
  expect(main.sent('labels.list')).toHaveLength(2);
  expect(useDataStore.getState()).toMatchObject({ labels: [{ id: 'new' }], loading: { labels: false } });
});

test.each([
  ['a workspace change', () => dataStore.onWorkspaceChange('two')],
  ['sign-out', () => dataStore.clearAuthenticatedData()],
])('a reply from before %s is dropped', async (_when, leave) => {
  const labels = heldAnswer();
  installMainProcess({ 'labels.list': labels.answer });
  dataStore.onWorkspaceChange('one');
  // Leaves while the request is open. The late reply must not put the labels of workspace "one"
  // into the emptied slice.
  leave();
  await labels.release(ok([{ id: 'of-one' }]));
  expect(useDataStore.getState().labels).toEqual([]);
});

test('skills follow the working folder', async () => {
  let workingDirectory = '/first';
  const main = installMainProcess({ 'workspaces.get': () => ok({ workingDirectory }) });
  onTestFinished(dataStore.init());
  dataStore.onWorkspaceChange('one');
  await settle();
  // The fake reads this variable at each request, so the refetch below sees the new folder, and
  // skills must be listed again for it.
  workingDirectory = '/second';
  await dataStore.invalidate('workspaces');
  await settle();
  expect(main.sent('skills.list').map((params) => params.workingDirectory)).toEqual(['/first', '/second']);
});

test('a failure is stored rather than thrown, and a refused change refetches nothing', async () => {
  const main = installMainProcess({
    'labels.list': () => Promise.reject(new Error('Gone')),
    'labels.delete': () => fail('conflict', 'In use'),
  });
  dataStore.onWorkspaceChange('one');
  await settle();
  expect(useDataStore.getState().errors.labels?.message).toBe('Gone');
  expect((await mutateResource('labels', 'delete', { workspaceId: 'one', labelId: 'a' })).ok).toBe(false);
  await settle();
  // The one request is from the workspace change. A refetch after the refused deletion would make
  // it two.
  expect(main.sent('labels.list')).toHaveLength(1);
});

// With the variables below, the first row holds because a cost of 2 is not above 3. An incomplete
// expression, an inherited property and an unknown call give false instead of throwing.
test.each([
  ['hasUnread == true and not (usage.cost > 3)', true],
  ['contains(labels, "work") && daysSince(at) >= 2', true],
  ['notes == "x" or hasUnread == false', false],
  ['hasUnread ==', false],
  ['usage.constructor', false],
  ['toString()', false],
])('the view expression %s gives %s', (expression, expected) => {
  const variables = { hasUnread: true, notes: '', usage: { cost: 2 }, labels: ['work'], at: 1 };
  expect(compileViewExpression(expression)(variables)).toBe(expected);
});
