/*
 * Gives components the theme store through selectors, so that they render again only when the
 * selected part changes.
 */
import { useShallow } from 'zustand/react/shallow';
import type { ColorScheme } from './derive-theme-state';
import { type ThemeStore, useThemeStore } from './theme-store';

/**
 * Returns a new object on every call, so it needs the shallow comparison of `useShallow`; compared
 * by identity, it would always count as changed.
 */
function selectThemeControls({
  init: _init,
  setActiveWorkspaceId: _setWorkspace,
  appTheme: _appTheme,
  ...controls
}: ThemeStore) {
  return controls;
}

/** Everything that the settings pages read and set. */
export function useThemeControls() {
  return useThemeStore(useShallow(selectThemeControls));
}

export function useResolvedThemeMode(): ColorScheme {
  return useThemeStore((state) => state.resolvedMode);
}
