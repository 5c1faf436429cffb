/*
 * Turns a theme's colours into the text of CSS declarations, without a selector around them. Dark
 * colours are laid over the light ones first, then surfaces fall back to the background, and what
 * is still unset is dropped.
 */
import type { PresetTheme, ThemeColors } from './theme';

/**
 * Applies to `--accent-rgb` alone: #5F665D is 95, 102, 93 and becomes 67, 71, 65.
 */
const ACCENT_DARKEN_FACTOR = 0.7;

/** "r, g, b" of a three- or six-digit hexadecimal colour; undefined for any other colour syntax. */
export function hexToRgbValues(hex: string, darkenFactor = 1): string | undefined {
  const digits = /^#?([\da-f]{6}|[\da-f]{3})$/i.exec(hex)?.[1];
  if (!digits) return undefined;
  // `$&` is the matched digit, so "f00" becomes "ff0000".
  const full = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  return [0, 2, 4]
    .map((at) => Math.round(Number.parseInt(full.slice(at, at + 2), 16) * darkenFactor))
    .join(', ');
}

/** The theme as declarations of CSS custom properties. */
export function themeToCSS(theme: PresetTheme, isDark = false): string {
  // A colour that the dark part lacks keeps its light value.
  const colors: ThemeColors = isDark ? { ...theme, ...theme.dark } : theme;
  // The reference keeps surfaces defined even when the theme sets no background.
  const surface = colors.background || 'var(--background)';
  const properties = {
    '--background': colors.background,
    '--foreground': colors.foreground,
    '--foreground-rgb': colors.foreground && hexToRgbValues(colors.foreground),
    '--accent': colors.accent,
    '--accent-rgb': colors.accent && hexToRgbValues(colors.accent, ACCENT_DARKEN_FACTOR),
    '--info': colors.info,
    '--success': colors.success,
    '--destructive': colors.destructive,
    '--paper': colors.paper || surface,
    '--navigator': colors.navigator || surface,
    '--input': colors.input || surface,
    '--popover': colors.popover || surface,
    '--popover-solid': colors.popoverSolid || colors.popover || surface,
    '--theme-mode': theme.mode || 'solid',
  };
  // A named colour such as "red" has no "r, g, b" form, so its `-rgb` line is left out here.
  return Object.entries(properties)
    .filter(([, value]) => value)
    .map(([name, value]) => `${name}: ${value};`)
    .join('\n  ');
}
