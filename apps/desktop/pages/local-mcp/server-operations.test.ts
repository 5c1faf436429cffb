/*
 * Checks that a repair chat opens by itself only if the user is still where they asked for it. The
 * reconnect answer is held back, so that each case can act while the call is pending, and the
 * route at the end tells whether the chat was shown.
 */
import { ok } from '@ostral/contract/envelope';
import type { LocalMcpServerEntry, LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import { expect, test } from 'vitest';
import { navigate, useLocation } from '../routes/navigation';
import { heldAnswer, installMainProcess, sessionRecord } from '../stores/main-process.fixture';
import { useWorkspaceStore } from '../stores/workspace/workspace-state';
import { createServerOperations } from './server-operations';

test.each([
  ['shows itself', () => {}, '/sessions/repair'],
  ['leaves a user alone who has opened another by then', () => navigate('/sessions/a'), '/sessions/a'],
  [
    'does not show in another workspace',
    () => useWorkspaceStore.setState({ workspaceId: 'two' }),
    '/settings/mcp-servers',
  ],
])('the chat that repairs a server %s', async (_what, goOn, route) => {
  // Keeps the reconnect call unanswered until release.
  const starting = heldAnswer();
  installMainProcess({
    'localMcp.reconnectServer': starting.answer,
    'sessions.get': () => ok(sessionRecord('repair')),
  });
  useWorkspaceStore.setState({ workspaceId: 'one' });
  navigate('/settings/mcp-servers');
  // Reconnect uses neither check nor refresh, so empty ones do.
  const { reconnect } = createServerOperations('one', { check: async () => {}, refresh: async () => {} });
  const opened = reconnect({} as LocalMcpServerEntry, {} as LocalMcpServerStatus);
  // Runs after reconnect has begun to watch for a move and before the session id arrives.
  goOn();
  await starting.release(ok({ sessionId: 'repair' }));
  await opened;
  expect(useLocation.getState().route).toBe(route);
});
