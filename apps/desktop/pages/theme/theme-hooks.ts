import { DEFAULT_THEME } from '@ostral/core/themes/theme';
import { useShallow } from 'zustand/react/shallow';
import type { ColorScheme } from './derive-theme-state';
import { type ThemeStore, useThemeStore } from './theme-store';

function selectThemeControls({
  init: _init,
  setActiveWorkspaceId: _setWorkspace,
  appTheme: _appTheme,
  ...controls
}: ThemeStore) {
  return controls;
}

function selectThemeColors({
  resolvedTheme,
  codeTheme,
  codeThemeConfig,
  presetTheme,
  isDark,
  isScenic,
}: ThemeStore) {
  return {
    theme: resolvedTheme,
    defaultTheme: DEFAULT_THEME,
    codeTheme,
    codeThemeConfig,
    presetTheme,
    isDark,
    isScenic,
  };
}

/** Everything that the settings pages read and set. */
export function useThemeControls() {
  return useThemeStore(useShallow(selectThemeControls));
}

export function useThemeColors() {
  return useThemeStore(useShallow(selectThemeColors));
}

export function useResolvedThemeMode(): ColorScheme {
  return useThemeStore((state) => state.resolvedMode);
}
