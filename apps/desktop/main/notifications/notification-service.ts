import { buildSessionRoute } from '@ostral/contract/routes/window-route';
import type { Host } from '@ostral/host/host';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { mainLog } from '@ostral/shared/logging/logger';
import type { WindowManager } from '../window/window-manager';
import type { WorkspaceContextController } from '../workspace/workspace-context-controller';

/** Each window of a workspace hears of the same event, and asks for its notification. */
const SAME_EVENT_MS = 1000;

export class NotificationService {
  private readonly lastShownAt = new Map<string, number>();

  constructor(
    private readonly host: Host,
    private readonly windowManager: Pick<WindowManager, 'focusFirstWindow' | 'getAllWindowsForWorkspace'>,
    private readonly contexts: Pick<WorkspaceContextController, 'openInWorkspace'>,
  ) {}

  /** False when the user is in another window of the workspace, or has just been told. */
  showSessionNotification(title: string, body: string, workspaceId: string, sessionId: string): boolean {
    const now = Date.now();
    if (now - (this.lastShownAt.get(sessionId) ?? 0) < SAME_EVENT_MS) return false;
    if (this.windowManager.getAllWindowsForWorkspace(workspaceId).some((window) => window.isFocused()))
      return false;
    this.lastShownAt.set(sessionId, now);
    this.showNotification(title, body, workspaceId, sessionId);
    return true;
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
