/*
 * Runs the startup migrations against a real configuration folder and compares what is stored
 * afterwards. The tests cover the run without connections, the rewrite of managed connections, a
 * migration that throws, and the separately flagged effort downgrade. Several of them run a
 * migration twice, because the record that stops a second run matters as much as the first change.
 */
import { createManagedMiniMaxConnection } from '@ostral/core/llm-connections/provider-presets';
import { loadStoredConfig } from '@ostral/shared/config/config-file';
import { connection, putConfig, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { setSetting } from '@ostral/shared/config/settings';
import { expect, test } from 'vitest';
import type { ConfigMigration } from './config-migration';
import { migrateOpusEffortDowngradeIfNeeded } from './opus-effort-downgrade';
import { createConfigMigrations, runConfigMigrations } from './run-config-migrations';

useFreshConfigFolder();

const PROXY_URL = 'https://proxy.test';
/**
 * The trailing slash is deliberate: the base URL expected below still has a single slash before
 * "minimax".
 */
const migrations = createConfigMigrations(`${PROXY_URL}/`);

test('nothing is recorded while there are no connections', () => {
  putConfig();
  const before = loadStoredConfig();
  migrateOpusEffortDowngradeIfNeeded();
  runConfigMigrations(migrations);
  expect(loadStoredConfig()).toEqual(before);
});

test('managed connections are brought up to date, once', () => {
  const own = connection('own', { authType: 'api_key', defaultModel: 'claude-opus-4-7' });
  const llmConnections = [
    connection('minimax', { createdAt: 5, lastUsedAt: 6 }),
    connection('managed', { defaultModel: 'claude-opus-4-7' }),
    own,
  ];
  putConfig({ llmConnections });
  runConfigMigrations(migrations);
  const migrated = loadStoredConfig();
  expect(migrated?.llmConnections).toEqual([
    { ...createManagedMiniMaxConnection(PROXY_URL, 5), baseUrl: 'https://proxy.test/minimax', lastUsedAt: 6 },
    connection('managed', { defaultModel: 'ostral-morph-router' }),
    own,
  ]);

  // Puts the old connections back but keeps the record of applied migrations, so the second run
  // has to skip both and leave the old values alone.
  putConfig({ ...migrated, llmConnections });
  runConfigMigrations(migrations);
  expect(loadStoredConfig()?.llmConnections).toEqual(llmConnections);
});

test('a migration that fails halfway leaves nothing behind and does not stop the next', () => {
  const failing: ConfigMigration = {
    name: 'failing',
    run(config) {
      // Changes the configuration before throwing, which proves that the change stayed in a
      // discarded copy.
      config.colorTheme = 'half-done';
      throw new Error('failed');
    },
  };
  putConfig();
  runConfigMigrations([failing, { name: 'next', run: () => ({ status: 'applied' }) }]);
  expect(loadStoredConfig()?.colorTheme).toBeUndefined();
  expect(loadStoredConfig()?.configMigrations).toEqual({ next: expect.any(String) });
});

// A connection without a default model counts as Opus once it is reconciled, so "max" drops to
// "medium". Sonnet keeps "max".
test.each([
  [undefined, 'medium'],
  ['claude-sonnet-4-6', 'max'],
])('with the default model %s the effort "max" becomes %j, once', (defaultModel, expected) => {
  putConfig({
    defaultEffort: 'max',
    llmConnections: [connection('a', { providerType: 'anthropic', defaultModel })],
  });
  migrateOpusEffortDowngradeIfNeeded();
  expect(loadStoredConfig()?.defaultEffort).toBe(expected);

  // A high effort chosen after the migration has to survive the next call, also in the Sonnet
  // case, where nothing was lowered but the flag was still set.
  setSetting('defaultEffort', 'high');
  migrateOpusEffortDowngradeIfNeeded();
  expect(loadStoredConfig()?.defaultEffort).toBe('high');
});
