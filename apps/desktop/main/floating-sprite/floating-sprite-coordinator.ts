/*
 * Decides when the floating sprite is on, from two inputs that change independently: the user's
 * setting and the system's accessibility permission. Each change updates its own flag and then
 * runs the same reconciling step, so the order in which they arrive does not matter. Settings also
 * carry the sprite's look and corner preferences, which are passed on whether or not it is on.
 */
import type { EventEmitter } from 'node:events';
import type { Unsubscribe } from '@ostral/contract/bridge/transport';
import type { AuthStatus } from '@ostral/core/account/auth-status';
import type { Host } from '@ostral/host/host';
import type { HeartbeatService } from '../heartbeat/heartbeat-service';
import type { WindowManager } from '../window/window-manager';
import { watchAccessibilityTrust } from './focus/permission-gate';
import { followLog } from './follow-log';
import type { FloatingSpriteWindowImpl } from './window/floating-sprite-window';

interface CoordinatorDeps {
  host: Pick<Host, 'privacy'>;
  floatingSprite: FloatingSpriteWindowImpl;
  heartbeatService: Pick<HeartbeatService, 'getCachedSettings' | 'registerCachedSettingsListener'>;
  windowManager: Pick<WindowManager, 'on'>;
  authChanges: EventEmitter<{ changed: [status: AuthStatus] }>;
}

/** Keeps the sprite on while the user wants it to follow and the system allows it. Returns what ends that. */
export function startFloatingSpriteCoordinator(deps: CoordinatorDeps): Unsubscribe {
  const { host, floatingSprite, heartbeatService, windowManager, authChanges } = deps;
  let followAcrossApps = false;
  let trusted = false;

  // Runs on every change, even if the outcome stays the same, so `enable` and `disable` must
  // tolerate repeated calls.
  function reconcile(): void {
    const shouldBeEnabled = followAcrossApps && trusted;
    followLog.info('coordinator reconcile', { followAcrossApps, trusted, shouldBeEnabled });
    if (shouldBeEnabled) floatingSprite.enable();
    else floatingSprite.disable();
  }

  function applySettings(): void {
    const settings = heartbeatService.getCachedSettings();
    // Missing settings give false here, so the reconcile below switches the sprite off before the
    // early return.
    followAcrossApps = settings?.global.followAcrossApps === true;
    reconcile();
    if (!settings) return;
    const { global, defaults } = settings;
    floatingSprite.pushConfig({ spriteId: global.spriteId ?? defaults.spriteId, hasUnread: false });
    floatingSprite.setCornerPreferences(global.cornerPreferences ?? {});
  }

  // `trusted` is still false at this point, so this first run cannot enable the sprite. That waits
  // for the permission watcher below.
  applySettings();
  // Signing out takes the settings away, and the sprite with them.
  authChanges.on('changed', applySettings);
  const subscriptions = [
    heartbeatService.registerCachedSettingsListener(applySettings),
    () => authChanges.off('changed', applySettings),
    watchAccessibilityTrust(host.privacy, (isTrusted) => {
      trusted = isTrusted;
      reconcile();
    }),
    // Only main windows are reported here, so a click into the panel does not hide it.
    windowManager.on('focusChanged', (_windowId, focused) => {
      if (focused) floatingSprite.hide();
    }),
  ];
  // Subscriptions end before the sprite is disabled, so that no late change can enable it again.
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
    floatingSprite.disable();
  };
}
