/*
 * Computes what the page paints with from the preferences, the loaded themes and the system's
 * appearance. It keeps no state of its own, so the result has to be derived again whenever an
 * input changes. The effective id and the preset are separate inputs: while a newly chosen preset
 * loads, `presetTheme` can still be the previous one.
 */
import type { AppThemePreferences } from '@ostral/contract/resources/theme';
import {
  DEFAULT_SHIKI_THEME,
  getShikiTheme,
  type PresetTheme,
  resolveTheme,
  type ShikiThemeConfig,
} from '@ostral/core/themes/theme';

export type ColorScheme = 'light' | 'dark';

/** The colour theme id that stands for none. */
export const NO_COLOR_THEME = 'default';

export interface ThemeBaseState extends AppThemePreferences {
  systemPreference: ColorScheme;
  previewColorTheme: string | null;
  activeWorkspaceId: string | null;
  workspaceColorTheme: string | null;
  presetTheme: PresetTheme | null;
  /** The user's own theme file, laid over the preset. */
  appTheme: PresetTheme | null;
}

export interface ThemeDerivedState {
  resolvedMode: ColorScheme;
  /**
   * The preview if there is one, else the workspace's theme, else the app's.
   */
  effectiveColorTheme: string;
  resolvedTheme: PresetTheme;
  /** True also in light mode when the theme is scenic or has only a dark side. */
  isDark: boolean;
  isScenic: boolean;
  codeTheme: string;
  codeThemeConfig: ShikiThemeConfig;
}

function isDarkOnlyTheme(theme: PresetTheme | null): boolean {
  return theme?.supportedModes?.length === 1 && theme.supportedModes[0] === 'dark';
}

export function deriveThemeState(base: ThemeBaseState): ThemeDerivedState {
  const { presetTheme, appTheme } = base;
  const resolvedMode = base.mode === 'system' ? base.systemPreference : base.mode;
  // The merge is shallow: a key in the user's file replaces the preset's whole value for that key.
  const resolvedTheme = resolveTheme(
    presetTheme && appTheme ? { ...presetTheme, ...appTheme } : (presetTheme ?? appTheme),
  );
  const isScenic = resolvedTheme.mode === 'scenic' && Boolean(resolvedTheme.backgroundImage);
  const isDark = isScenic || isDarkOnlyTheme(presetTheme) || resolvedMode === 'dark';

  const wantedSide = isDark ? 'dark' : 'light';
  const supported = presetTheme?.supportedModes;
  // With `supportedModes: ['light']` in dark mode, the wanted side is not in the list, so code
  // takes the light side.
  const codeSide = supported && !supported.includes(wantedSide) ? supported[0] : wantedSide;
  const codeThemeConfig = presetTheme?.shikiTheme ?? DEFAULT_SHIKI_THEME;

  return {
    resolvedMode,
    effectiveColorTheme: base.previewColorTheme ?? base.workspaceColorTheme ?? base.colorTheme,
    resolvedTheme,
    isDark,
    isScenic,
    codeTheme: getShikiTheme(codeThemeConfig, codeSide === 'dark'),
    codeThemeConfig,
  };
}
