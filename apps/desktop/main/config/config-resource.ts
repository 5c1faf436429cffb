import type { ConfigResource } from '@ostral/contract/resources/config';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { Refusal } from '../ipc/refusal';
import { readSettings } from './read-settings';
import { requireStoredConfig } from './require-stored-config';
import { createSettingWriters, type SettingEffects } from './setting-writers';

interface ConfigDeps extends SettingEffects {
  hasStoredVapiApiKey(): Promise<boolean>;
  broadcastInvalidation(resource: 'config'): void;
}

const updateParams = z.object({ key: z.string().min(1), value: z.unknown().optional() });

/** `update` is to be registered behind the "sessionRuntime" gate. */
export function createConfigHandler(deps: ConfigDeps): ResourceHandlers<ConfigResource> {
  const writers = createSettingWriters(deps);

  const get = () =>
    answer('Failed to load config', 'retry', async () => readSettings(await deps.hasStoredVapiApiKey()));

  return {
    get,
    list: get,
    update: async (params) => {
      const { key, value } = updateParams.parse(params);
      return answer('Failed to update config', 'final', () => {
        const write = writers.get(key);
        if (!write) throw new Refusal('input_invalid', `Unknown config key: ${key}`);
        requireStoredConfig();
        write(value);
        ipcLog.info(`config.update: ${key} updated`);
        deps.broadcastInvalidation('config');
        return null;
      });
    },
  };
}
