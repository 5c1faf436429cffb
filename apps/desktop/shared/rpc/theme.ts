/*
 * Types the theme calls: the preset list is always an array, the others may answer null.
 */
import type { PresetTheme, PresetThemeEntry } from '@ostral/core/themes/theme';

export interface ThemeRpc {
  'theme.getApp': { params: void; result: PresetTheme | null };
  'theme.getPresets': { params: void; result: PresetThemeEntry[] };
  'theme.loadPreset': { params: { themeId: string }; result: PresetThemeEntry | null };
}
