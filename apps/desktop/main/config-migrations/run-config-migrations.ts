import type { StoredConfig } from '@ostral/core/config/stored-config';
import { loadStoredConfig, saveConfig } from '@ostral/shared/config/config-file';
import { sessionLog } from '@ostral/shared/logging/logger';
import { spanSync } from '@ostral/shared/telemetry/spans';
import type { ConfigMigration } from './config-migration';
import { managedMiniMaxConnection, managedOpusDefaultToAuto } from './managed-connection-migrations';

/** The one-time migrations, in the order in which they run. */
export function createConfigMigrations(proxyUrl: string): ConfigMigration[] {
  return [managedOpusDefaultToAuto, managedMiniMaxConnection(proxyUrl)];
}

/** Works on a copy, so that a migration that fails or defers halfway leaves nothing behind. */
function runMigration({ name, run }: ConfigMigration, config: StoredConfig): StoredConfig {
  return spanSync(`config.migration.${name}`, {}, (span) => {
    const workingCopy = structuredClone(config);
    const { status, attributes } = run(workingCopy);
    span.setAttributes({ ...attributes, 'migration.status': status });
    if (status === 'applied') {
      workingCopy.configMigrations = { ...workingCopy.configMigrations, [name]: new Date().toISOString() };
      saveConfig(workingCopy);
    }
    sessionLog.info(`config migration ${name}: ${status}`);
    return status === 'applied' ? workingCopy : config;
  });
}

/** Tries every migration that is not yet recorded. One that fails is logged and runs again at the next start. */
export function runConfigMigrations(migrations: readonly ConfigMigration[]): void {
  let config = loadStoredConfig();
  if (!config) return;
  for (const migration of migrations) {
    if (config.configMigrations?.[migration.name]) continue;
    try {
      config = runMigration(migration, config);
    } catch (error) {
      sessionLog.error(`config migration ${migration.name} failed`, error);
    }
  }
}
