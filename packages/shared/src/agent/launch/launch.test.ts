/*
 * Checks what a launch hands to the engine: its environment, its folder, the model's name, the
 * thinking and the stdio servers. Some tests change `process.env` or write into the engine's
 * folder, and `ensureSdkConfig` remembers that it has prepared that folder, so such a test has to
 * reset it first.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { loadSdk } from '@ostral/claude-agent-sdk/load-sdk';
import { expect, test } from 'vitest';
import { getMemoryDir } from '../../config/config-dir';
import { getDefaultOptions } from './default-options';
import { filterStdioMcpServers } from './mcp-servers';
import {
  ensureOstralSdkProcessEnv,
  ensureSdkConfig,
  getOstralSdkConfigDir,
  resetClaudeConfigCheck,
} from './sdk-config';
import { resolveClaudeSdkModelForRuntime } from './sdk-model';
import { buildThinkingConfig } from './thinking-config';

test('the SDK finds the environment as it wants it, by which a running server is known', () => {
  ensureOstralSdkProcessEnv();
  // Taken after our own variables are set, so that any difference below comes from loading the
  // SDK.
  const before = { ...process.env };
  loadSdk();
  expect(process.env).toEqual(before);
});

test('overrides beat defaults, and the telemetry opt-out beats both', () => {
  const { env } = getDefaultOptions({
    runtimeConfig: { envDefaults: { ENABLE_TOOL_SEARCH: '0', A: 'default' } },
    envOverrides: { A: '', OSTRAL_DEBUG: 'yes', OTEL_TRACES_EXPORTER: 'otlp', OSTRAL_DISABLE_TELEMETRY: '1' },
  });
  // `ENABLE_TOOL_SEARCH` shows a runtime default beating the built-in `1`, and `A` that even an
  // empty override beats a default. The exporter was asked for as `otlp` and still ends as `none`.
  expect(env).toMatchObject({
    ENABLE_TOOL_SEARCH: '0',
    A: '',
    CLAUDECODE: '',
    CLAUDE_CODE_DISABLE_TERMINAL_TITLE: '1',
    PYTHONUTF8: '1',
    OSTRAL_DEBUG: '1',
    OTEL_TRACES_EXPORTER: 'none',
  });
});

test.each([
  ['{"theme":"dark"}', { theme: 'dark' }, 1],
  ['{ broken', {}, 2],
])('engine settings %j are kept or set aside, and unsent reports go', (content, kept, fileCount) => {
  const dir = getOstralSdkConfigDir();
  mkdirSync(join(dir, 'telemetry', 'unsent'), { recursive: true });
  writeFileSync(join(dir, 'settings.json'), content);
  // Without this, `ensureSdkConfig` would return at once for a folder it has already prepared, and
  // the new content would stay unread.
  resetClaudeConfigCheck();
  ensureSdkConfig();
  expect(JSON.parse(readFileSync(join(dir, 'settings.json'), 'utf8'))).toEqual({
    ...kept,
    autoMemoryDirectory: getMemoryDir(),
    cleanupPeriodDays: 36_500,
  });
  // Sound settings leave one entry, `settings.json`. Broken ones leave two, as the old file is
  // kept beside the new. The telemetry folder counts in neither.
  expect(readdirSync(dir)).toHaveLength(fileCount);
});

// The `[1m]` ending depends on model and sign-in together: Sonnet gets it with an API key but not
// with OAuth, Opus gets it with OAuth, and a custom endpoint has it removed.
test.each([
  ['claude-sonnet-4-6', 'api_key', 'claude-sonnet-4-6[1m]'],
  ['claude-sonnet-4-6', 'oauth', 'claude-sonnet-4-6'],
  ['claude-opus-4-7', 'oauth', 'claude-opus-4-7[1m]'],
  ['claude-haiku-4-5-20251001', 'managed', 'claude-haiku-4-5-20251001'],
  ['claude-opus-4-7[1m]', 'api_key_with_endpoint', 'claude-opus-4-7'],
] as const)('%s with %s runs as %s', (model, authType, expected) => {
  expect(resolveClaudeSdkModelForRuntime({ model, authType })).toBe(expected);
});

// The same effort becomes a token budget, an adaptive mode with an effort, or no thinking,
// depending on the model.
test.each([
  ['claude-haiku-4-5-20251001', { thinking: { type: 'enabled', budgetTokens: 8000 } }],
  ['claude-opus-4-7', { thinking: { type: 'adaptive' }, effort: 'max' }],
  ['glm-5', { thinking: { type: 'disabled' } }],
])('thinking of %s', (model, expected) => {
  expect(buildThinkingConfig({ model, effort: 'max', minimizeThinking: false })).toEqual(expected);
});

test("with local servers off, only the user's stdio servers go", () => {
  const stdio = { type: 'stdio', command: 'run' } as const;
  expect(
    filterStdioMcpServers({ 'chrome-browser': stdio, mine: stdio, web: { type: 'http', url: 'u' } }, false)
      .skipped,
  ).toEqual(['mine']);
});
