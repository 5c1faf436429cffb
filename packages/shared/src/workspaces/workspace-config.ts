import { existsSync, mkdirSync } from 'node:fs';
import { isRecord } from '@ostral/core/json/is-record';
import type { WorkspaceConfig } from '@ostral/core/workspaces/workspace-config';
import { atomicWriteFileSync } from '../files/atomic-write';
import { readJsonFileSync } from '../files/read-json';
import { expandPath, toPortablePath } from '../paths/portable-path';
import { getWorkspaceConfigPath } from './workspace-paths';

const THEME_ID = /^[\w-]{1,64}$/;

/** Any object passes: a hand-edited file must not cost the user their workspace. */
const isWorkspaceConfig = (value: unknown): value is WorkspaceConfig => isRecord(value);

function mapWorkingDirectory(config: WorkspaceConfig, map: (path: string) => string): WorkspaceConfig {
  const workingDirectory = config.defaults?.workingDirectory;
  if (typeof workingDirectory !== 'string' || !workingDirectory) return config;
  return { ...config, defaults: { ...config.defaults, workingDirectory: map(workingDirectory) } };
}

/** True when the folder has a settings file, readable or not. */
export function isValidWorkspace(root: string): boolean {
  return existsSync(getWorkspaceConfigPath(root));
}

/** Null when the settings file is missing or unreadable. Whatever the file holds is kept. */
export function loadWorkspaceConfig(root: string): WorkspaceConfig | null {
  try {
    const config = readJsonFileSync(getWorkspaceConfigPath(root));
    return isWorkspaceConfig(config) ? mapWorkingDirectory(config, expandPath) : null;
  } catch {
    return null;
  }
}

export function saveWorkspaceConfig(root: string, config: WorkspaceConfig): void {
  mkdirSync(root, { recursive: true });
  const stored = mapWorkingDirectory({ ...config, updatedAt: Date.now() }, toPortablePath);
  atomicWriteFileSync(getWorkspaceConfigPath(root), JSON.stringify(stored, null, 2));
}

export function getWorkspaceColorTheme(root: string): string | undefined {
  return loadWorkspaceConfig(root)?.defaults?.colorTheme;
}

/** Sets the workspace's own theme, or clears it for an empty id. False when nothing was stored. */
export function setWorkspaceColorTheme(root: string, themeId: string | undefined): boolean {
  const config = loadWorkspaceConfig(root);
  if (!config) return false;
  if (themeId && !THEME_ID.test(themeId)) {
    console.warn(`[workspace-storage] Invalid theme ID rejected: ${themeId}`);
    return false;
  }
  saveWorkspaceConfig(root, {
    ...config,
    defaults: { ...config.defaults, colorTheme: themeId || undefined },
  });
  return true;
}

export function isLocalMcpEnabled(root: string): boolean {
  const override = process.env.OSTRAL_LOCAL_MCP_ENABLED;
  if (override !== undefined) return override.toLowerCase() === 'true';
  return loadWorkspaceConfig(root)?.localMcpServers?.enabled ?? true;
}
