/*
 * Checks that a product link which names a known workspace switches the window there and then
 * shows the route of the link.
 */
import { ok } from '@ostral/contract/envelope';
import { expect, test } from 'vitest';
import { useLocation } from '../routes/navigation';
import { dataStore } from '../stores/data/data-store';
import { installMainProcess } from '../stores/main-process.fixture';
import { getWorkspaceId } from '../stores/workspace/workspace-state';
import { openLink } from './open-link';

test("a link to another workspace's session switches to that workspace first", async () => {
  // The switch answers with "/sessions", which is not the link's route, so the last check also
  // shows that the link's own route wins.
  installMainProcess(
    {
      'workspaces.list': () => ok([{ id: 'two' }]),
      'sessions.bootstrap': () => ok({ sessions: [], drafts: {} }),
    },
    { switchWorkspace: async (workspaceId) => ({ workspaceId, route: '/sessions' }) },
  );
  // openLink looks for the workspace in the loaded list. Without this fetch it would not find
  // "two" and would only navigate within the current workspace.
  await dataStore.fetchResource('workspaces');
  await openLink('ostral://two/sessions/abc');
  expect([getWorkspaceId(), useLocation.getState().route]).toEqual(['two', '/sessions/abc']);
});
