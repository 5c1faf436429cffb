import { join, relative } from 'node:path';
import { SETTINGS } from '@ostral/core/config/settings';
import type { OnboardingStep, StoredConfig, Workspace } from '@ostral/core/config/stored-config';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { debug } from '../logging/debug';
import { mainLog } from '../logging/logger';
import { pathStartsWith } from '../paths/compare-paths';
import { expandPath, toPortablePath } from '../paths/portable-path';
import { isValidWorkspace, loadWorkspaceConfig } from '../workspaces/workspace-config';
import {
  createWorkspaceAtPath,
  discoverWorkspacesInDefaultLocation,
  workspaceContentScore,
} from '../workspaces/workspace-folders';
import { getConfigDir, getConfigFilePath } from './config-dir';
import { configSchema } from './config-schema';
import { ensureConfigDir } from './ensure-config-dir';
import { isWhole, readSettingsFile, writeSettingsFile } from './settings-file';

const LEGACY_DICTATION_SHORTCUTS = ['alt-right+m', 'right-alt+m', 'option-right+m', 'right-option+m'];

/** The file as any version of the application may have left it. */
interface ConfigOnDisk extends Omit<StoredConfig, 'defaultWorkspaceId' | 'onboardingStep'> {
  defaultWorkspaceId?: string | null;
  activeWorkspaceId?: string | null;
  onboardingStep?: OnboardingStep | 'intake';
}

function findRenamed(id: string): string | undefined {
  return discoverWorkspacesInDefaultLocation()
    .toSorted((a, b) => workspaceContentScore(b) - workspaceContentScore(a))
    .find((root) => loadWorkspaceConfig(root)?.id === id);
}

/** What lay in the configuration folder goes along when that is moved or copied; anything else stays where it is. */
function followFolder({ id, rootPath }: Workspace, savedIn = getConfigDir()): string {
  const formerDir = expandPath(savedIn);
  if (!pathStartsWith(rootPath, formerDir)) return rootPath;
  const ownPath = join(getConfigDir(), relative(formerDir, rootPath));
  return isValidWorkspace(ownPath) ? ownPath : (findRenamed(id) ?? ownPath);
}

function migrate(file: ConfigOnDisk): { config: StoredConfig; changed: boolean } {
  const { activeWorkspaceId, defaultWorkspaceId, onboardingStep, ...rest } = file;
  const workspaces = file.workspaces
    .map((entry) => ({ ...entry, rootPath: expandPath(entry.rootPath) }))
    .map((entry) => ({ ...entry, rootPath: followFolder(entry, file.savedIn) }));
  const storedDefault = defaultWorkspaceId ?? activeWorkspaceId ?? null;
  const shortcut = trimmedText(file.dictationToggleShortcut)?.toLowerCase();
  const hasLegacyShortcut = !!shortcut && LEGACY_DICTATION_SHORTCUTS.includes(shortcut);
  const defaultExists = workspaces.some(({ id }) => id === storedDefault);
  return {
    config: {
      ...rest,
      workspaces,
      defaultWorkspaceId: defaultExists ? storedDefault : (workspaces[0]?.id ?? null),
      onboardingStep: onboardingStep === 'intake' ? 'persona' : onboardingStep,
      ...(hasLegacyShortcut && { dictationToggleShortcut: SETTINGS.dictationToggleShortcut.default }),
    },
    changed:
      defaultWorkspaceId === undefined ||
      activeWorkspaceId !== undefined ||
      onboardingStep === 'intake' ||
      hasLegacyShortcut ||
      (storedDefault !== null && !defaultExists),
  };
}

/** Every read of the configuration tries again, and one line of the log is enough. */
const lostFolders = new Set<string>();

function repairFolder({ id, name, rootPath }: Workspace): void {
  try {
    if (!isValidWorkspace(rootPath)) createWorkspaceAtPath(rootPath, name, undefined, id);
    lostFolders.delete(rootPath);
  } catch (error) {
    // One folder on an unplugged drive must not make every setting look absent.
    if (!lostFolders.has(rootPath))
      mainLog.warn(`[config] Could not recreate the workspace folder ${rootPath}:`, error);
    lostFolders.add(rootPath);
  }
}

/**
 * The migrated and repaired configuration, with absolute workspace paths; null when there is no usable file.
 * Nothing is cached, so a hand edit applies at the next call.
 */
export function loadStoredConfig(): StoredConfig | null {
  const file = configSchema.safeParse(readSettingsFile(getConfigFilePath()));
  if (!file.success) return null;

  const { config, changed } = migrate(file.data);
  config.workspaces.forEach(repairFolder);
  try {
    if (changed) saveConfig(config);
  } catch (error) {
    debug('[config] Could not write back the migrated configuration:', error);
  }
  return config;
}

/** Writes the whole configuration. A copy is kept of a file that could not be read or used in full. */
export function saveConfig(config: StoredConfig): void {
  ensureConfigDir();
  const workspaces = config.workspaces.map((entry) => ({
    ...entry,
    rootPath: toPortablePath(entry.rootPath),
  }));
  const savedIn = toPortablePath(getConfigDir());
  writeSettingsFile(getConfigFilePath(), { ...config, workspaces, savedIn }, (current) =>
    isWhole(configSchema, current),
  );
}

/** Loads, lets `mutate` change the object in place, and saves. Null, without a call, when there is no configuration. */
export function withConfig<T>(mutate: (config: StoredConfig) => T): T | null {
  const config = loadStoredConfig();
  if (!config) return null;
  const result = mutate(config);
  saveConfig(config);
  return result;
}

/** Stores one key; `undefined` removes it. False when there is no configuration. */
export function setConfigValue<Key extends keyof StoredConfig>(key: Key, value: StoredConfig[Key]): boolean {
  const stored = withConfig((config) => {
    config[key] = value;
    return true;
  });
  return stored ?? false;
}
