import { buildSessionRoute, isTaskScreen, matchWindowRoute } from '@ostral/contract/routes/window-route';
import { isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import type { Host } from '@ostral/host/host';
import { getSetting } from '@ostral/shared/config/settings';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { mainLog } from '@ostral/shared/logging/logger';
import type { UserNotice } from '../sessions/session-events';
import type { WindowManager } from '../window/window-manager';
import type { WorkspaceContextController } from '../workspace/workspace-context-controller';

export class NotificationService {
  constructor(
    private readonly host: Host,
    private readonly windowManager: Pick<
      WindowManager,
      'focusFirstWindow' | 'getAllWindows' | 'getAllWindowsForWorkspace' | 'getRouteForWindow'
    >,
    private readonly contexts: Pick<WorkspaceContextController, 'openInWorkspace'>,
  ) {}

  /**
   * Nobody is told of a chat while they are in a window whose list shows it. That of a workspace shows its own chats, and
   * the lists of tasks those of tasks. A run of an automation, which may remind them of something, they would miss in a list
   * until they have dealt with one of its drafts.
   */
  showSessionNotification({ session, text }: UserNotice): void {
    if (!getSetting('notificationsEnabled')) return;
    const { id, name, workspace, triggeredBy, todoTaskId, entries } = session;
    const isReminder =
      triggeredBy && !entries.some((entry) => isSystemSubtypeEntry(entry, 'action_card_resolution'));
    const isInSight = (windowId: number) => {
      const screen = matchWindowRoute(this.windowManager.getRouteForWindow(windowId));
      if (screen?.kind === 'session' && screen.sessionId === id) return true;
      return !isReminder && (!todoTaskId || isTaskScreen(screen?.kind));
    };
    const windows = this.windowManager.getAllWindowsForWorkspace(workspace.id);
    if (windows.some((window) => window.isFocused() && isInSight(window.id))) return;
    this.showNotification(name || 'New message', text || 'Ostral has replied', workspace.id, id);
    // The system's notification is silent, so that the sound is the same on every platform.
    this.windowManager.getAllWindows()[0]?.window.send('NOTIFICATION_SHOWN');
  }

  /** A click opens the session, or without one just brings the application forward. */
  showNotification(title: string, body: string, workspaceId?: string, sessionId?: string): void {
    const shown = this.show(title, body, () => {
      mainLog.info('Notification clicked:', { workspaceId, sessionId });
      // It may have been on screen since before the workspace was deleted, or another account signed in.
      if (workspaceId && sessionId && getWorkspaceByNameOrId(workspaceId))
        this.contexts.openInWorkspace({ workspaceId, route: buildSessionRoute(sessionId) });
      else this.windowManager.focusFirstWindow();
    });
    if (shown) mainLog.info('Notification shown:', { title, sessionId });
  }

  /** A click opens the system's settings page on which the missing permission is granted. */
  showCapabilityBlockNotification(title: string, body: string, settingsUrl: string): void {
    const shown = this.show(title, body, () => {
      mainLog.info('Capability-block notification clicked:', settingsUrl);
      this.host.shell
        .openExternal(settingsUrl)
        .catch((error) => mainLog.error('Failed to open settings from notification:', error));
    });
    if (shown) mainLog.info('Capability-block notification shown:', title);
  }

  private show(title: string, body: string, open: () => void): boolean {
    const { app, notifications } = this.host;
    if (!notifications.isSupported()) {
      mainLog.info('Notifications not supported on this platform');
      return false;
    }
    notifications.show({
      title,
      body,
      onClick() {
        app.focus();
        open();
      },
    });
    return true;
  }
}
