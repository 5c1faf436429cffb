/*
 * Runs the badge listener against a fake main process and checks the counts it sends as the store
 * changes.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { useDataStore } from '../../stores/data/data-state';
import { installMainProcess } from '../../stores/main-process.fixture';
import { initBadge } from './dock-badge';

test('the badge counts the chats of every workspace, and none while notifications are off', () => {
  const updateBadgeCount = vi.fn();
  installMainProcess({}, { updateBadgeCount, onBadgeDraw: () => () => {} });
  onTestFinished(initBadge());
  const news = [
    { workspaceId: 'one', waiting: 1, unread: 2 },
    { workspaceId: 'two', waiting: 0, unread: 1 },
  ];
  useDataStore.setState({ workspaceNews: news });
  useDataStore.setState({ config: { notificationsEnabled: false } as never });
  // The first 0 is sent on starting, before there is news. Then 1 + 2 + 0 + 1 makes 4, and
  // switching notifications off gives 0.
  expect(updateBadgeCount.mock.calls).toEqual([[0], [4], [0]]);
});
