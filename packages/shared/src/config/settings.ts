import { checkSetting, readSetting, type Settings } from '@ostral/core/config/settings';
import { loadStoredConfig, withConfig } from './config-file';

/** The stored value, or the default. */
export function getSetting<Key extends keyof Settings>(key: Key): Settings[Key] {
  return readSetting(loadStoredConfig(), key);
}

/** Returns the value as corrected. Without a configuration, nothing is stored. */
export function setSetting<Key extends keyof Settings>(key: Key, value: Settings[Key]): Settings[Key] {
  const checked = checkSetting(key, value);
  withConfig((config) => Object.assign(config, { [key]: checked }));
  return checked;
}
