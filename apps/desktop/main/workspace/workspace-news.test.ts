import { ensureBackendWorkspacesLocal } from '@ostral/shared/config/workspace-sync';
import { expect, test, vi } from 'vitest';
import { setSessionHidden } from '../sessions/metadata/session-settings';
import { startSessionManager } from '../sessions/session-manager.fixture';
import { WorkspaceNewsService } from './workspace-news';

test('each chat that waits or is unread counts once in its workspace, and the runs of an automation count as one', async () => {
  const app = await startSessionManager();
  const { context } = app.manager;
  const workspaceId = app.workspace.id;
  ensureBackendWorkspacesLocal([
    { id: workspaceId, name: 'Work' },
    { id: 'home', name: 'Home' },
  ]);
  const drafters: Record<string, (string | null)[]> = {};
  app.manager.connect({
    actionCardService: { listDrafters: async (id: string) => drafters[id] ?? [] } as never,
  });
  const onChanged = vi.fn();
  const service = new WorkspaceNewsService(context, onChanged);

  const unread = await app.create({ name: 'Unread' });
  const runs = [await app.create({ hidden: true }), await app.create({ hidden: true })] as const;
  for (const [index, run] of runs.entries()) {
    run.triggeredBy = { automationId: 'a', runId: `${index}` };
    run.hasUnread = true;
  }
  unread.hasUnread = true;
  await service.refresh();
  expect(service.list()).toEqual([{ workspaceId, waiting: 0, unread: 1 }]);

  drafters[workspaceId] = [unread.id, ...runs.map(({ id }) => id)];
  drafters.home = ['deleted'];
  await service.refresh();
  expect(service.list()).toEqual([
    { workspaceId, waiting: 2, unread: 0 },
    { workspaceId: 'home', waiting: 1, unread: 0 },
  ]);

  onChanged.mockClear();
  unread.isArchived = true;
  setSessionHidden(context, unread.id, false);
  expect(service.list()[0]).toEqual({ workspaceId, waiting: 1, unread: 0 });
  setSessionHidden(context, unread.id, false);
  expect(onChanged).toHaveBeenCalledOnce();
});
