export const COLOR_KEYS = ['background', 'foreground', 'accent', 'info', 'success', 'destructive'] as const;
export const SURFACE_KEYS = ['paper', 'navigator', 'input', 'popover', 'popoverSolid'] as const;
export const ALL_COLOR_KEYS = [...COLOR_KEYS, ...SURFACE_KEYS] as const;

export type ThemeColors = Partial<Record<(typeof ALL_COLOR_KEYS)[number], string>>;

/** The names of the code highlighter's themes. */
export interface ShikiThemeConfig {
  light?: string;
  dark?: string;
}

/** The record of preset theme files and of "theme.json". */
export interface PresetTheme extends ThemeColors {
  /** Required in files. */
  name?: string;
  description?: string;
  author?: string;
  license?: string;
  source?: string;
  supportedModes?: ('light' | 'dark')[];
  /** "scenic" shows `backgroundImage` behind the window's content. */
  mode?: 'solid' | 'scenic';
  backgroundImage?: string;
  dark?: ThemeColors;
  shikiTheme?: ShikiThemeConfig;
}

export interface PresetThemeEntry {
  id: string;
  path: string;
  /** With a background image that lies beside the file turned into a data URL. */
  theme: PresetTheme;
}

export const BACKGROUND_HEX = { light: '#fbfbf9', dark: '#21201d' } as const;

export const DEFAULT_THEME = {
  background: BACKGROUND_HEX.light,
  foreground: '#252116',
  accent: '#5F665D',
  info: '#d97706',
  success: '#16a34a',
  destructive: '#dc2626',
  dark: {
    background: BACKGROUND_HEX.dark,
    foreground: '#f7f7f5',
    accent: '#7A8278',
    info: '#fbbf24',
    success: '#22c55e',
    destructive: '#ef4444',
  },
} as const satisfies PresetTheme;

export const DEFAULT_SHIKI_THEME = { light: 'github-light', dark: 'github-dark' } as const;

export function getShikiTheme(shikiConfig: ShikiThemeConfig | null | undefined, isDark: boolean): string {
  const mode = isDark ? 'dark' : 'light';
  return shikiConfig?.[mode] || DEFAULT_SHIKI_THEME[mode];
}

export function resolveTheme(appTheme?: PresetTheme | null): PresetTheme {
  return appTheme ?? {};
}

function colorsSetIn(source: ThemeColors): ThemeColors {
  const colors: ThemeColors = {};
  for (const key of ALL_COLOR_KEYS) {
    if (source[key] !== undefined) colors[key] = source[key];
  }
  return colors;
}

/** Takes the override's colours, mode and picture; the base keeps its name and everything else. */
export function mergeThemes(base?: PresetTheme | null, override?: PresetTheme | null): PresetTheme {
  if (!base || !override) return base ?? override ?? {};
  const merged = { ...base, ...colorsSetIn(override) };
  if (override.mode !== undefined) merged.mode = override.mode;
  if (override.backgroundImage !== undefined) merged.backgroundImage = override.backgroundImage;
  if (override.dark) merged.dark = { ...base.dark, ...colorsSetIn(override.dark) };
  return merged;
}
