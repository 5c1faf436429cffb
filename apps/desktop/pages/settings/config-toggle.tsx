/*
 * Draws a settings switch that reads one boolean key of the configuration and writes it back.
 */
import type { PageSettings } from '@ostral/core/config/settings';
import { useConfig } from '../stores/data/data-hooks';
import { type SettingProps, SettingsToggle } from '../ui/settings/settings-row';
import { updateSetting } from './update-setting';

/**
 * Keys whose type is not boolean become never and drop out of the union, so naming one is a
 * compile error.
 */
type Switchable = {
  [Key in keyof PageSettings]: PageSettings[Key] extends boolean ? Key : never;
}[keyof PageSettings];

/** A switch for one key of the application's configuration. */
export function ConfigToggle({ setting, ...row }: SettingProps & { setting: Switchable }) {
  const { data: config } = useConfig();
  // Until the configuration is there the switch shows off and is disabled, so no click can write
  // over an unknown value.
  return (
    <SettingsToggle
      {...row}
      disabled={!config}
      checked={config?.[setting] ?? false}
      onCheckedChange={(value) => updateSetting({ key: setting, value })}
    />
  );
}
