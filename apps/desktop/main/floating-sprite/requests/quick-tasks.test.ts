/*
 * Checks that `listAppSessions` marks a chat as waiting when its id is among the drafters, even
 * with no other request pending.
 */
import { expect, test } from 'vitest';
import { startSessionManager } from '../../sessions/session-manager.fixture';
import { QuickTasks } from './quick-tasks';

test('a chat about an app waits for the user while it holds a draft', async () => {
  const { manager, create, workspace } = await startSessionManager();
  const drafter = await create({ contextBundleId: 'slack' });
  // Same application but no draft: it shows that the mark goes by session and not by application.
  await create({ contextBundleId: 'slack' });
  manager.connect({ actionCardService: { listDrafters: async () => [drafter.id] } as never });
  const quickTasks = new QuickTasks({
    sessionManager: manager,
    windowManager: { getLastActiveWindow: () => ({ id: 1 }), getWorkspaceForWindow: () => workspace.id },
  } as never);
  const waiting = (await quickTasks.listAppSessions('slack')).filter((chat) => chat.isWaitingForUser);
  expect(waiting.map(({ id }) => id)).toEqual([drafter.id]);
});
