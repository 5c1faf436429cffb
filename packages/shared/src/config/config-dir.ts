import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

/** The configuration folder as it would be without `OSTRAL_CONFIG_DIR`. */
export function resolveDefaultConfigDir(): string {
  return join(homedir(), process.env.OSTRAL_DEV === '1' ? '.ostral-dev' : '.ostral');
}

/**
 * Always absolute, as the engine works in another folder. Resolved at every call: start-up sets the variables after
 * modules have loaded, so never keep the answer.
 */
export function getConfigDir(): string {
  return resolve(process.env.OSTRAL_CONFIG_DIR || resolveDefaultConfigDir());
}

export function getConfigFilePath(): string {
  return join(getConfigDir(), 'config.json');
}

export function getConfigDefaultsFilePath(): string {
  return join(getConfigDir(), 'config-defaults.json');
}

export function getPreferencesPath(): string {
  return join(getConfigDir(), 'preferences.json');
}

export function getMemoryDir(): string {
  return join(getConfigDir(), 'memory');
}

/** The heartbeat's notes on one workspace. Without one it is the single file of older versions. */
export function getHeartbeatMemoryPath(workspaceId?: string): string {
  return join(getMemoryDir(), workspaceId ? `heartbeat-${workspaceId}.md` : 'heartbeat.md');
}

export function getToolIconsDir(): string {
  return join(getConfigDir(), 'tool-icons');
}

export function getAppThemesDir(): string {
  return join(getConfigDir(), 'themes');
}
