/*
 * Checks when the user is notified, what a click on a notification does, and how the macOS badge
 * is drawn. The host is an in-memory one that records the notifications shown, and the windows
 * come from a fixture, so that focus and route can be set step by step. Within a case the order of
 * the steps matters, because each call is judged by the focus, route and settings at that moment.
 */
import { join } from 'node:path';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { setSetting } from '@ostral/shared/config/settings';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { setUpWorkspace } from '@ostral/shared/workspaces/workspace.fixture';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { expect, test, vi } from 'vitest';
import type { UserNotice } from '../sessions/session-events';
import { setUpWindows } from '../window/windows.fixture';
import { AppBadge } from './app-badge';
import { NotificationService } from './notification-service';

test('a click opens the session, in a new window when its workspace has none', () => {
  setUpWorkspace();
  const { host, windowManager, contexts } = setUpWindows();
  const service = new NotificationService(host, windowManager, contexts);
  for (const workspaceId of ['w1', 'deleted']) service.showNotification('Done', 'All set', workspaceId, 's1');

  // The clicks come after both notifications are shown. The second names a workspace that is not
  // there, so it may only bring a window forward, and one window is left at the end.
  for (const { onClick } of host.desktop.shownNotifications) onClick?.();

  expect(windowManager.getWindowStates()).toMatchObject([{ workspaceId: 'w1', route: '/sessions/s1' }]);
});

test("the user is told of a chat while they are not in its workspace, and of an automation's run or a task unless they look at it, with a sound, until they switch that off", () => {
  setUpWorkspace();
  const workspace = getWorkspaces()[0]!;
  const { host, windowManager, contexts, open } = setUpWindows();
  const [first, other] = [open({ workspaceId: 'w1' }), open({ workspaceId: 'w2' })];
  const service = new NotificationService(host, windowManager, contexts);
  // Stands for an ordinary chat of w1 unless the background adds an automation, a task or entries.
  const notify = (text: string, background: Partial<UserNotice['session']> = {}) =>
    service.showSessionNotification({ session: { id: 's1', workspace, entries: [], ...background }, text });
  const automated = { triggeredBy: { automationId: 'a' } };
  const ofTask = { todoTaskId: 't' };
  const resolution = { type: 'system', subtype: 'action_card_resolution' } as SessionEntry;
  notify('1');
  other.focus();
  // The focused window belongs to another workspace, so the chat is out of sight.
  notify('2');
  first.focus();
  // An ordinary chat is in sight on whatever screen the focused window of its workspace shows.
  notify('unheard');
  notify('A reminder', automated);
  // A resolved draft ends the reminder, so this run is treated like an ordinary chat again.
  notify('The answer that the user has just sent', { ...automated, entries: [resolution] });
  // Not shown, as the window is still on its first route, which counts as a task screen.
  notify('A task in the list', ofTask);
  windowManager.updateWindowRoute(first.id, '/sessions/s2');
  // Another session is open now, so the list of tasks is out of sight and the notification
  // appears.
  notify('A task', ofTask);
  windowManager.updateWindowRoute(first.id, '/sessions/s1');
  // The open session itself is in sight, even for a run that would otherwise remind.
  notify('A question of the open run', automated);
  notify('The open task', ofTask);
  first.blur();
  // The window has lost focus just before, so the setting alone keeps the last notification away.
  setSetting('notificationsEnabled', false);
  notify('4');
  expect(host.desktop.shownNotifications.map(({ body }) => body)).toEqual(['1', '2', 'A reminder', 'A task']);
  // One sound for each of the four notifications. They all go to the first window, whichever one
  // has the focus.
  expect(first.received('NOTIFICATION_SHOWN')).toHaveLength(4);
});

test('on macOS a page draws each new count once, and zero restores the plain icon', () => {
  setUpWorkspace();
  const { host, open } = setUpWindows(createMemoryHost({ platform: 'darwin' }));
  const window = open({ workspaceId: 'w1' });
  // Replaces the dock of the host with one that records the icons it is given.
  const dock = { setIcon: vi.fn(), setBadgeText() {} };
  const badge = new AppBadge({ ...host, dock });
  const path = join(host.app.paths.resources, 'icon.png');
  badge.initBadgeIcon(path);

  for (const count of [3, 3]) badge.updateBadgeCount(count);
  // Plays the part of the page, which would answer BADGE_DRAW with its finished picture.
  badge.setDockIconWithBadge('data:drawn');
  badge.updateBadgeCount(0);

  expect(window.received('BADGE_DRAW')).toMatchObject([{ count: 3 }]);
  // The three icons are the plain one from the start, the drawn one, and the plain one again at
  // zero.
  expect(dock.setIcon.mock.calls.flat()).toEqual([{ path }, { dataUrl: 'data:drawn' }, { path }]);
});
