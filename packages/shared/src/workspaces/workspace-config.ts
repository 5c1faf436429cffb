import { existsSync, mkdirSync } from 'node:fs';
import { lenient } from '@ostral/core/json/lenient';
import type { WorkspaceConfig } from '@ostral/core/workspaces/workspace-config';
import { z } from 'zod';
import { isWhole, readSettingsFile, writeSettingsFile } from '../config/settings-file';
import { expandPath, toPortablePath } from '../paths/portable-path';
import { getWorkspaceConfigPath } from './workspace-paths';

const THEME_ID = /^[\w-]{1,64}$/;

const optionalText = lenient(z.string());

/** Any object passes: a hand-edited file must not cost the user their workspace. */
const configSchema = z.looseObject({
  id: z.string().catch(''),
  name: z.string().catch(''),
  slug: z.string().catch(''),
  defaults: lenient(
    z.looseObject({ workingDirectory: optionalText, colorTheme: optionalText, icon: optionalText }),
  ),
  localMcpServers: lenient(z.looseObject({ enabled: z.boolean() })),
  createdAt: z.number().catch(0),
  updatedAt: z.number().catch(0),
});

function mapWorkingDirectory(config: WorkspaceConfig, map: (path: string) => string): WorkspaceConfig {
  const workingDirectory = config.defaults?.workingDirectory;
  if (!workingDirectory) return config;
  return { ...config, defaults: { ...config.defaults, workingDirectory: map(workingDirectory) } };
}

/** True when the folder has a settings file, readable or not. */
export function isValidWorkspace(root: string): boolean {
  return existsSync(getWorkspaceConfigPath(root));
}

/** Null when the settings file is missing or unreadable. A malformed member reads as absent. */
export function loadWorkspaceConfig(root: string): WorkspaceConfig | null {
  const config = configSchema.safeParse(readSettingsFile(getWorkspaceConfigPath(root)));
  return config.success ? mapWorkingDirectory(config.data, expandPath) : null;
}

export function saveWorkspaceConfig(root: string, config: WorkspaceConfig): void {
  mkdirSync(root, { recursive: true });
  const stored = mapWorkingDirectory({ ...config, updatedAt: Date.now() }, toPortablePath);
  writeSettingsFile(getWorkspaceConfigPath(root), stored, (current) => isWhole(configSchema, current));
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
