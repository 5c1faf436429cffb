import { existsSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import { getConfigDir, getMemoryDir } from '../../config/config-dir';
import { atomicWriteFileSync } from '../../files/atomic-write';
import { readJsonFileSync } from '../../files/read-json';
import { setAside } from '../../files/set-aside';
import { debug } from '../../logging/debug';

/** By default the engine deletes transcripts after 30 days, and they are the only copy of the user's chats. */
const TRANSCRIPT_RETENTION_DAYS = 36_500;

let preparedDir: string | undefined;

/** The engine's own folder: its settings, and its transcripts under "projects". */
export function getOstralSdkConfigDir(): string {
  return join(getConfigDir(), 'sdk-config');
}

/** The engine's conversations, each with a folder for its large outputs. */
export const getEngineProjectsDir = (): string => join(getOstralSdkConfigDir(), 'projects');

/** Points the SDK's in-process session functions at the folder that the engine processes use. */
export function ensureOstralSdkProcessEnv(): void {
  process.env.CLAUDECODE = '';
  process.env.CLAUDE_CONFIG_DIR = getOstralSdkConfigDir();
  // The SDK sets it as it loads, and a running MCP server is known by its environment.
  process.env.NoDefaultCurrentDirectoryInExePath = '1';
}

/** Makes the next launch check the engine's folder again. */
export function resetClaudeConfigCheck(): void {
  preparedDir = undefined;
}

/** Never throws: the engine can start with whatever is on disk. */
function writeConfigSafe(path: string, content: string): void {
  try {
    atomicWriteFileSync(path, content);
  } catch (error) {
    debug('[options] Failed to write config:', error);
  }
}

function readOrSetAside(path: string): Record<string, unknown> {
  if (!existsSync(path)) return {};
  try {
    const content = readJsonFileSync(path);
    if (isRecord(content)) return content;
  } catch (error) {
    debug(`[options] Could not read ${path}:`, error);
  }
  debug(`[options] ${path} is corrupted, resetting`);
  setAside(path);
  return {};
}

/** Where an engine cannot reach its maker, each process leaves up to 0.8 MB of them. */
function deleteUnsentReports(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true });
  } catch (error) {
    debug('[options] Could not delete unsent reports:', error);
  }
}

/** Prepares the engine's folder once, and has the engine keep its memory in the application's memory folder. */
export function ensureSdkConfig(): void {
  const dir = getOstralSdkConfigDir();
  if (preparedDir === dir) return;
  preparedDir = dir;

  if (mkdirSync(dir, { recursive: true })) debug(`[options] Created SDK config dir: ${dir}`);
  deleteUnsentReports(join(dir, 'telemetry'));
  const settingsPath = join(dir, 'settings.json');
  const settings = readOrSetAside(settingsPath);
  // The engine's record of itself, which it begins anew, but without which it refuses to start when damaged.
  readOrSetAside(join(dir, '.claude.json'));
  const autoMemoryDirectory = getMemoryDir();
  if (settings.autoMemoryDirectory !== autoMemoryDirectory || settings.cleanupPeriodDays === undefined) {
    const wanted = { cleanupPeriodDays: TRANSCRIPT_RETENTION_DAYS, ...settings, autoMemoryDirectory };
    writeConfigSafe(settingsPath, JSON.stringify(wanted, null, 2));
    debug(`[options] Updated SDK settings: autoMemoryDirectory = ${autoMemoryDirectory}`);
  }
  if (mkdirSync(autoMemoryDirectory, { recursive: true }))
    debug(`[options] Created memory directory: ${autoMemoryDirectory}`);
}
