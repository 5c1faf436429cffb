import type { PageSettings } from '@ostral/core/config/settings';

export interface SettingEffectDeps {
  showNotification(title: string, body: string): void;
  setKeepAwake(enabled: boolean): void;
  /** Zooms every open window to a factor that is already clamped and stored. */
  applyZoom(factor: number): void;
}

type SettingEffects = { readonly [Key in keyof PageSettings]?: (value: PageSettings[Key]) => void };

/** What the running application does at once when a setting changes. */
export function createSettingEffects(deps: SettingEffectDeps): SettingEffects {
  return {
    notificationsEnabled(enabled) {
      // The first notification is what makes the operating system ask for permission.
      if (enabled)
        deps.showNotification('Notifications enabled', 'You will be notified when tasks complete.');
    },
    keepAwakeWhileRunning: deps.setKeepAwake,
    zoomLevel: deps.applyZoom,
  };
}
