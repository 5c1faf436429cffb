import type { ConfigDefaults } from '@ostral/core/config/config-defaults';
import type { OnboardingStep, StoredConfig, ThemeFont, ThemeMode } from '@ostral/core/config/stored-config';
import { clampZoomLevel } from '@ostral/core/config/zoom';
import {
  type ContextWindowBeforeCompaction,
  isContextWindowBeforeCompaction,
} from '@ostral/core/models/context-windows';
import { type EffortLevel, FACTORY_DEFAULT_THINKING } from '@ostral/core/models/effort';
import { mainLog } from '../logging/logger';
import { loadConfigDefaults } from './config-defaults';
import { loadStoredConfig, setConfigValue, withConfig } from './config-file';

type Defaults = ConfigDefaults['defaults'];

const LEGACY_DICTATION_SHORTCUTS = ['alt-right+m', 'right-alt+m', 'option-right+m', 'right-option+m'];

function storedOrDefault<Key extends keyof Defaults>(key: Key): Defaults[Key] {
  const stored: Partial<Defaults> = loadStoredConfig() ?? {};
  return stored[key] ?? loadConfigDefaults().defaults[key];
}

/** Without a configuration, the setter does nothing. */
function setterOf<Key extends keyof StoredConfig>(key: Key): (value: Required<StoredConfig>[Key]) => void {
  return (value) => {
    setConfigValue(key, value);
  };
}

export const getNotificationsEnabled = () => storedOrDefault('notificationsEnabled');
export const setNotificationsEnabled = setterOf('notificationsEnabled');

export const getAutoCapitalisation = () => storedOrDefault('autoCapitalisation');
export const setAutoCapitalisation = setterOf('autoCapitalisation');

export const getSendMessageKey = () => storedOrDefault('sendMessageKey');
export const setSendMessageKey = setterOf('sendMessageKey');

export const getSpellCheck = () => storedOrDefault('spellCheck');
export const setSpellCheck = setterOf('spellCheck');

export const getToolCallsExpandedByDefault = () => storedOrDefault('toolCallsExpandedByDefault');
export const setToolCallsExpandedByDefault = setterOf('toolCallsExpandedByDefault');

export const getKeepAwakeWhileRunning = () => storedOrDefault('keepAwakeWhileRunning');
export const setKeepAwakeWhileRunning = setterOf('keepAwakeWhileRunning');

export const getColorTheme = () => storedOrDefault('colorTheme');
export const setColorTheme = setterOf('colorTheme');

export const getThemeMode = (): ThemeMode => loadStoredConfig()?.themeMode ?? 'system';
export const setThemeMode = setterOf('themeMode');

export const getThemeFont = (): ThemeFont => loadStoredConfig()?.themeFont ?? 'system';
export const setThemeFont = setterOf('themeFont');

export const getFiberEnabled = (): boolean => loadStoredConfig()?.fiberEnabled ?? true;
export const setFiberEnabled = setterOf('fiberEnabled');

export const getOnboardingStep = (): OnboardingStep => loadStoredConfig()?.onboardingStep ?? 'done';
export const setOnboardingStep = setterOf('onboardingStep');

export const getStoredDeviceId = (): string | undefined => loadStoredConfig()?.deviceId;
export const setStoredDeviceId = setterOf('deviceId');

/** A stored right-Alt shortcut of older versions is replaced by the default when first read. */
export function getDictationToggleShortcut(): string {
  const shortcut = storedOrDefault('dictationToggleShortcut');
  if (!LEGACY_DICTATION_SHORTCUTS.includes(shortcut.trim().toLowerCase())) return shortcut;
  const replacement = loadConfigDefaults().defaults.dictationToggleShortcut;
  setDictationToggleShortcut(replacement);
  return replacement;
}
export const setDictationToggleShortcut = setterOf('dictationToggleShortcut');

export function getDefaultEffort(): EffortLevel {
  return (
    loadStoredConfig()?.defaultEffort ??
    loadConfigDefaults().workspaceDefaults.effort ??
    FACTORY_DEFAULT_THINKING
  );
}
export const setDefaultEffort = setterOf('defaultEffort');

/** Undefined means automatic. */
export function getDefaultContextWindowBeforeCompaction(): ContextWindowBeforeCompaction | undefined {
  const stored = loadStoredConfig()?.defaultContextWindowBeforeCompaction;
  return isContextWindowBeforeCompaction(stored) ? stored : undefined;
}

export function setDefaultContextWindowBeforeCompaction(value?: number | null): void {
  const tokens = value ?? undefined;
  withConfig((config) => {
    if (tokens !== undefined && !isContextWindowBeforeCompaction(tokens)) {
      throw new Error(`Invalid defaultContextWindowBeforeCompaction: ${tokens}`);
    }
    config.defaultContextWindowBeforeCompaction = tokens;
  });
}

export function getZoomLevel(): number {
  return clampZoomLevel(loadStoredConfig()?.zoomLevel);
}

/** Returns the factor as clamped. */
export function setZoomLevel(factor: number): number {
  const zoomLevel = clampZoomLevel(factor);
  setConfigValue('zoomLevel', zoomLevel);
  return zoomLevel;
}

export const getGitBashPath = (): string | undefined => loadStoredConfig()?.gitBashPath;

export function setGitBashPath(path: string): boolean {
  const stored = setConfigValue('gitBashPath', path);
  if (!stored) mainLog.warn('[storage] Failed to persist Git Bash path: config could not be loaded');
  return stored;
}

export function clearGitBashPath(): void {
  if (getGitBashPath()) setConfigValue('gitBashPath', undefined);
}
