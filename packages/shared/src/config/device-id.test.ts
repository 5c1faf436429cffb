/*
 * Tests the device id against a real config.json in a temporary folder. Each launch loads the
 * module afresh, so an id that two launches share can only have come through the file. The stored
 * values covered are a missing id, an older bare UUID, and values that are no id at all.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { beforeEach, expect, test, vi } from 'vitest';

const UUID = '0b6f6f0e-6a0c-4c1e-9d5e-2f1a3b4c5d6e';
let configPath: string;

beforeEach(() => {
  const dir = tempDir();
  vi.stubEnv('OSTRAL_CONFIG_DIR', dir);
  configPath = join(dir, 'config.json');
});

function launch() {
  // The id is cached in module variables. Without this reset the second import would give the same
  // module, and the restart tests would pass with nothing stored.
  vi.resetModules();
  return import('./device-id');
}

/**
 * JSON.stringify leaves out a member that is undefined, so a call without an argument writes a
 * file with no deviceId key.
 */
function writeConfig(deviceId?: unknown) {
  writeFileSync(configPath, JSON.stringify({ workspaces: [], deviceId }));
}

test('the id handed out before there is a configuration file survives a restart', async () => {
  const first = await launch();
  const id = first.getDeviceId();
  writeConfig();
  first.persistDeviceId();
  expect((await launch()).getDeviceId()).toBe(id);
});

test('a stored bare UUID gains the prefix without the file being rewritten', async () => {
  writeConfig(UUID);
  const { getDeviceId, persistDeviceId } = await launch();
  expect(getDeviceId()).toBe(`dvc_${UUID}`);
  persistDeviceId();
  expect(JSON.parse(readFileSync(configPath, 'utf8')).deviceId).toBe(UUID);
});

test.each(['', 'garbage', 7])('replaces the unusable stored id %j for good', async (stored) => {
  writeConfig(stored);
  const id = (await launch()).getDeviceId();
  expect(id).toMatch(/^dvc_.{36}$/);
  expect((await launch()).getDeviceId()).toBe(id);
});
