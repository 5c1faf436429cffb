/*
 * Exercises the workspaces resource together with the real transition coordinator, a signed-in
 * account and windows from a fixture. setUp creates two workspaces through the coordinator, and
 * the tests then go through the resource handlers or the window contexts. Results are checked in
 * the configuration, on disk and in the messages a window received. Closing sessions is stubbed
 * out, so nothing here covers it.
 */
import { existsSync } from 'node:fs';
import { saveConfig } from '@ostral/shared/config/config-file';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { expect, test } from 'vitest';
import { startSignedInAccount } from '../auth/account.fixture';
import type { BackendFetch } from '../backend/backend-fetch';
import { WINDOW_WEB_CONTENTS_ID_PARAM } from '../ipc/handlers';
import { setUpWindows } from '../window/windows.fixture';
import { WorkspaceTransitionCoordinator } from './workspace-transitions';
import { createWorkspacesResource } from './workspaces-resource';

/**
 * Adds the window parameter to a call. The schemas of the resource do not name it, and zod drops
 * unknown keys when it parses.
 */
const from = (params: object) => ({ ...params, [WINDOW_WEB_CONTENTS_ID_PARAM]: 1 });

async function setUp() {
  const account = await startSignedInAccount();
  // Starts from an empty list, so that Sales and Legal are the only workspaces. The test of
  // overlapping deletions depends on that.
  saveConfig({ workspaces: [], defaultWorkspaceId: null });
  const network = { up: true };
  // The flag is read on each call, so a test can cut the connection after setUp has created its
  // workspaces.
  const backendFetch: BackendFetch = (...args) =>
    network.up ? account.backendFetch(...args) : Promise.reject(new Error('fetch failed'));
  const windows = setUpWindows();
  const workspaceTransitions = new WorkspaceTransitionCoordinator(backendFetch, windows.contexts, {
    closeWorkspace: async () => {},
  });
  const resource = createWorkspacesResource({ backendFetch, workspaceTransitions });
  const create = async (name: string) => (await workspaceTransitions.createWorkspace(name)).workspace;
  // Properties are evaluated in order, so Sales is created before Legal; the expected list of
  // names relies on it.
  return { ...windows, resource, network, sales: await create('Sales'), legal: await create('Legal') };
}

test('renames a workspace, and on deletion moves both of its windows before the folder goes', async () => {
  const { resource, open, sales, legal } = await setUp();
  const windows = [open({ workspaceId: legal.id }), open({ workspaceId: legal.id, route: '/skills' })];

  // The workspace is addressed by its name in another case instead of its id, and the new name is
  // stored without the surrounding spaces.
  await resource.update(from({ workspaceId: 'LEGAL', key: 'name', value: ' Law ' }));
  expect(getWorkspaces().map(({ name }) => name)).toEqual(['Sales', 'Law']);
  expect(await resource.delete(from({ workspaceId: legal.id }))).toMatchObject({ ok: true });

  expect(existsSync(legal.rootPath)).toBe(false);
  // Comparing the whole list shows that each window got exactly one message. The second one was on
  // '/skills' and still lands on '/home', since its old route belonged to the deleted workspace.
  for (const window of windows)
    expect(window.received('WINDOW_CONTEXT_CHANGED')).toEqual([{ workspaceId: sales.id, route: '/home' }]);
});

test('switching away and back restores the route', async () => {
  const { contexts, open, sales, legal } = await setUp();
  const { id } = open({ workspaceId: sales.id, route: '/skills' });
  // This window has not shown Legal before, so it opens at '/home'. Going back by name brings up
  // the route that Sales had when it was left.
  expect(contexts.switchWindowWorkspace(id, legal.id).route).toBe('/home');
  expect(contexts.switchWindowWorkspace(id, 'sales')).toEqual({ workspaceId: sales.id, route: '/skills' });
});

test('with the backend down nothing changes here', async () => {
  const { resource, network, legal } = await setUp();
  const before = getWorkspaces();
  network.up = false;
  const retry = { error: { recovery: { kind: 'retry' } } };

  expect(await resource.create(from({ name: 'New' }))).toMatchObject(retry);
  expect(await resource.delete(from({ workspaceId: legal.id }))).toMatchObject(retry);
  // Checked only for failure: unlike the two calls above, a rename is not expected to offer a
  // retry.
  expect((await resource.update(from({ workspaceId: legal.id, key: 'name', value: 'Law' }))).ok).toBe(false);
  expect(getWorkspaces()).toEqual(before);
});

test('overlapping deletions leave one workspace', async () => {
  const { resource, sales, legal } = await setUp();
  // Both calls start before either has finished. The coordinator queues them in array order, so
  // Sales goes and Legal is refused as the last one.
  const outcomes = await Promise.all(
    [sales, legal].map(({ id }) => resource.delete(from({ workspaceId: id }))),
  );
  expect(outcomes).toMatchObject([{ ok: true }, { error: { message: 'Cannot delete the last workspace' } }]);
});

test('checks the key and the icon', async () => {
  const { resource, sales } = await setUp();
  const update = (key: string, value: unknown) =>
    resource.update(from({ workspaceId: sales.id, key, value }));
  // The three updates fail on different checks: a key that cannot be set, an icon name that is not
  // accepted, and a name that is blank.
  for (const refused of [update('slug', 'x'), update('icon', 'Rocket'), update('name', ' ')]) {
    expect(await refused).toMatchObject({ error: { category: 'input_invalid' } });
  }
  await update('icon', 'rocket-2');
  // The falsy 0 reads back as false. As a missing setting reads as true, this also shows that the
  // value was stored.
  await update('localMcpEnabled', 0);
  expect(await resource.get(from({ workspaceId: sales.id }))).toMatchObject({
    data: { icon: 'rocket-2', localMcpEnabled: false },
  });
});
