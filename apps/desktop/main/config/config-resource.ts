/*
 * Lets pages read the settings and change one at a time. An update passes through the key check,
 * the check for a readable configuration, the value check, storage and the live effect, and then
 * tells pages that the config is out of date. A step that throws stops the later ones, so a
 * refused value is neither stored nor announced.
 */
import type { ConfigResource } from '@ostral/contract/resources/config';
import { checkSetting, PAGE_SETTINGS, type PageSettings } from '@ostral/core/config/settings';
import { setSetting } from '@ostral/shared/config/settings';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { Refusal } from '../ipc/refusal';
import { readSettings } from './read-settings';
import { requireStoredConfig } from './require-stored-config';
import { createSettingEffects, type SettingEffectDeps } from './setting-effects';

interface ConfigDeps extends SettingEffectDeps {
  hasStoredVapiApiKey(): Promise<boolean>;
  broadcastInvalidation(resource: 'config'): void;
}

const updateParams = z.object({ key: z.string().min(1), value: z.unknown().optional() });

function isPageSetting(key: string): key is keyof PageSettings {
  // An own-property test keeps inherited names such as "toString" out.
  return Object.hasOwn(PAGE_SETTINGS, key);
}

/** `update` is to be registered behind the "sessionRuntime" gate. */
export function createConfigHandler(deps: ConfigDeps): ResourceHandlers<ConfigResource> {
  const effects = createSettingEffects(deps);

  const get = () =>
    answer('Failed to load config', 'retry', async () => readSettings(await deps.hasStoredVapiApiKey()));

  function change<Key extends keyof PageSettings>(key: Key, value: unknown): void {
    const checked = checkSetting(key, value);
    setSetting(key, checked);
    // Effects get the checked value: a zoom of 7 arrives as 3. Settings without an effect are only
    // stored.
    effects[key]?.(checked);
  }

  return {
    get,
    list: get,
    update: async (params) => {
      // Parsing happens outside answer, so a missing or empty key rejects the call itself.
      const { key, value } = updateParams.parse(params);
      return answer('Failed to update config', 'final', () => {
        if (!isPageSetting(key)) throw new Refusal('input_invalid', `Unknown config key: ${key}`);
        requireStoredConfig();
        change(key, value);
        ipcLog.info(`config.update: ${key} updated`);
        deps.broadcastInvalidation('config');
        return null;
      });
    },
  };
}
