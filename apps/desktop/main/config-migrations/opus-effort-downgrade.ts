/*
 * Keeps its own flag in the stored configuration instead of an entry among the recorded
 * migrations. It finds the default connection, judges its model, and writes the effort and the
 * flag in one save.
 */
import { reconcileLlmConnection } from '@ostral/core/llm-connections/connection-models';
import { type EffortLevel, FACTORY_DEFAULT_THINKING } from '@ostral/core/models/effort';
import { isOpusModel } from '@ostral/core/models/model-family';
import { loadStoredConfig, saveConfig } from '@ostral/shared/config/config-file';
import { sessionLog } from '@ostral/shared/logging/logger';
import { spanSync } from '@ostral/shared/telemetry/spans';

const HIGH_EFFORTS: readonly EffortLevel[] = ['high', 'xhigh', 'max'];

/** Once, lowers a high default effort when the default connection runs on Opus (or Auto). */
export function migrateOpusEffortDowngradeIfNeeded(): void {
  const config = loadStoredConfig();
  // Without a configuration or a connection the flag stays unset, so a later call tries again.
  if (!config || config.opusEffortDowngradeMigrated) return;
  const connections = config.llmConnections ?? [];
  const connection = connections.find(({ slug }) => slug === config.defaultLlmConnection) ?? connections[0];
  if (!connection) return;

  spanSync('config.migrate_opus_effort_downgrade', {}, (span) => {
    // The model is read after reconciliation, so a connection stored without one can still count
    // as Opus.
    const onOpus = isOpusModel(reconcileLlmConnection(connection).defaultModel ?? '');
    const previousEffort = config.defaultEffort ?? FACTORY_DEFAULT_THINKING;
    const downgraded = onOpus && HIGH_EFFORTS.includes(previousEffort);
    if (downgraded) config.defaultEffort = FACTORY_DEFAULT_THINKING;
    // Set even when nothing was lowered. Otherwise a high effort chosen later could be lowered at
    // a following start.
    config.opusEffortDowngradeMigrated = true;
    saveConfig(config);

    span.setAttributes({
      'migration.global.previous_effort': previousEffort,
      'migration.global.on_opus': onOpus,
      'migration.global.downgraded': downgraded,
    });
    sessionLog.info(
      `opus-effort-downgrade migration: global ${downgraded ? 'downgraded' : 'kept'} (was ${previousEffort}, on_opus=${onOpus})`,
    );
  });
}
