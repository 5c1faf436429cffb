/*
 * Shows the number of notifications on the application's icon, in a different way on each
 * platform. On macOS the drawing takes a round trip: updateBadgeCount sends the count and the
 * plain icon to a page, and the page's picture comes back through setDockIconWithBadge. For that,
 * initBadgeIcon has to have loaded the plain icon first. The platform calls run inside guarded,
 * which logs and records an error instead of passing it on.
 */
import { readFileSync } from 'node:fs';
import type { Host } from '@ostral/host/host';
import { mainLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';

/**
 * Used only in the error type. A platform not named here appears under its own name, as in
 * "badge_count_update_linux".
 */
const PLATFORM_NAMES: Partial<Record<NodeJS.Platform, string>> = { darwin: 'macos', win32: 'windows' };

function guarded(failure: string, errorType: string, work: () => void): void {
  try {
    work();
  } catch (error) {
    mainLog.warn(failure, error);
    recordError(error, { 'error.type': errorType });
  }
}

/** The count on the dock, taskbar or launcher icon. Nothing here throws. */
export class AppBadge {
  private baseIcon: { path: string; dataUrl: string } | undefined;
  private count = 0;

  constructor(private readonly host: Host) {}

  initBadgeIcon(path: string): void {
    guarded('Failed to initialize badge icon:', 'badge_icon_init_failure', () => {
      this.host.dock?.setIcon({ path });
      // Set only after the file has been read. If that fails, the field stays undefined and
      // updateDock does nothing.
      this.baseIcon = { path, dataUrl: `data:image/png;base64,${readFileSync(path, 'base64')}` };
    });
  }

  /** Tells apart instances that run side by side. */
  initInstanceBadge(instance: number): void {
    guarded('Failed to set instance badge:', 'instance_badge_failure', () => {
      this.host.dock?.setBadgeText(String(instance));
      mainLog.info(`Instance badge set: ${instance}`);
    });
  }

  updateBadgeCount(count: number): void {
    // A repeated count costs no second drawing. The count starts at 0, so a first call with 0 does
    // nothing either.
    if (count === this.count) return;
    // Has to come before the update, since updateDock and updateTaskbar take the count from this
    // field.
    this.count = count;
    const { platform } = this.host.app;
    guarded(
      'Failed to update badge count:',
      `badge_count_update_${PLATFORM_NAMES[platform] ?? platform}`,
      () => {
        if (platform === 'darwin') this.updateDock();
        else if (platform === 'win32') this.updateTaskbar();
        else if (this.host.badge) {
          this.host.badge.setCount(count);
          mainLog.info('Badge count updated (Linux):', count);
        }
      },
    );
  }

  /** Takes the icon on which a page has drawn the count. */
  setDockIconWithBadge(dataUrl: string): void {
    const { app, dock, badge, windows } = this.host;
    guarded('Failed to set dock/taskbar icon with badge:', 'badge_icon_update_failure', () => {
      const [first] = windows.getAll();
      if (dock) {
        dock.setIcon({ dataUrl });
        mainLog.info('Dock icon updated with badge (macOS)');
      } else if (app.platform === 'win32' && first && badge) {
        badge.setOverlayIcon(first.id, dataUrl, `${this.count} notifications`);
        mainLog.info('Taskbar overlay updated with badge (Windows)');
      }
    });
  }

  private updateDock(): void {
    const { baseIcon, count, host } = this;
    if (!baseIcon) return;
    // One page is enough to draw the icon, so only the first window is asked. Zero needs no
    // drawing, and the plain icon is set directly from its path.
    if (count > 0) host.windows.getAll()[0]?.send('BADGE_DRAW', { count, iconDataUrl: baseIcon.dataUrl });
    else host.dock?.setIcon({ path: baseIcon.path });
    mainLog.info('Badge count updated (macOS):', count);
  }

  private updateTaskbar(): void {
    const [first] = this.host.windows.getAll();
    if (!first) return;
    if (this.count > 0) {
      mainLog.info(`Badge count ${this.count} ignored (Windows overlay not implemented)`);
      return;
    }
    // A null picture takes the overlay off the taskbar icon.
    this.host.badge?.setOverlayIcon(first.id, null, '');
    mainLog.info('Badge count cleared (Windows)');
  }
}
