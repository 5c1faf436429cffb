/*
 * Turns theme state into a plain description of the page's look, then writes that to the root
 * element and one style element. The first step leaves the DOM alone, the second does all the
 * writing. Marks, classes and the background image are set or removed on every call, so none of
 * them outlives its theme.
 */
import { themeToCSS } from '@ostral/core/themes/theme-css';
import { isMac } from '../platform/is-mac';
import {
  type ColorScheme,
  NO_COLOR_THEME,
  type ThemeBaseState,
  type ThemeDerivedState,
} from './derive-theme-state';

const OVERRIDES_ID = 'tarnovel-theme-overrides';

interface DocumentTheme {
  fontAttr?: 'inter';
  themeAttr?: string;
  effectiveMode: ColorScheme;
  /**
   * True when the preset's list lacks the resolved mode, or when that mode differs from the
   * system's. A preset without a list passes the first test.
   */
  themeMismatch: boolean;
  scenic: boolean;
  backgroundImageUrl?: string;
  /** Absent while the chosen preset is not loaded: the page then keeps the colours it has. */
  cssVars?: string;
}

export function computeDocumentTheme(state: ThemeBaseState & ThemeDerivedState): DocumentTheme {
  const { effectiveColorTheme, presetTheme, resolvedMode, resolvedTheme, isDark, isScenic } = state;
  const themeAttr =
    effectiveColorTheme && effectiveColorTheme !== NO_COLOR_THEME ? effectiveColorTheme : undefined;
  // Left unused when no colour theme is chosen, even if a preset is still held.
  const rule = presetTheme ? `:root {\n  ${themeToCSS(resolvedTheme, isDark)}\n}` : undefined;
  return {
    fontAttr: state.font === 'inter' ? 'inter' : undefined,
    themeAttr,
    effectiveMode: isDark ? 'dark' : 'light',
    themeMismatch:
      presetTheme?.supportedModes?.includes(resolvedMode) === false ||
      resolvedMode !== state.systemPreference,
    scenic: isScenic,
    backgroundImageUrl: isScenic ? resolvedTheme.backgroundImage : undefined,
    cssVars: themeAttr ? rule : '',
  };
}

/**
 * A falsy value removes the attribute, which is how `false && 'true'` clears a mark.
 */
function setMark(name: string, value: string | false | undefined): void {
  if (value) document.documentElement.setAttribute(name, value);
  else document.documentElement.removeAttribute(name);
}

/**
 * A quote, backslash or line break would end or garble the CSS string, so these are
 * percent-encoded: `a"b.png` becomes `url("a%22b.png")`.
 */
function cssUrl(url: string): string {
  return `url("${url.replace(/["\\\n\r]/g, encodeURIComponent)}")`;
}

export function applyDocumentTheme(theme: DocumentTheme): void {
  const root = document.documentElement;
  setMark('data-font', theme.fontAttr);
  setMark('data-theme', theme.themeAttr);
  setMark('data-theme-override', 'true');
  setMark('data-theme-mismatch', theme.themeMismatch && 'true');
  setMark('data-scenic', theme.scenic && 'true');
  setMark('data-scroll-bars', !isMac() && 'drawn');
  root.classList.toggle('light', theme.effectiveMode === 'light');
  root.classList.toggle('dark', theme.effectiveMode === 'dark');

  if (theme.backgroundImageUrl)
    root.style.setProperty('--background-image', cssUrl(theme.backgroundImageUrl));
  else root.style.removeProperty('--background-image');

  const overrides =
    document.getElementById(OVERRIDES_ID) ??
    document.head.appendChild(Object.assign(document.createElement('style'), { id: OVERRIDES_ID }));
  // The store calls this on every change, so equal text is not written again, which would make the
  // browser parse the styles anew.
  if (theme.cssVars !== undefined && overrides.textContent !== theme.cssVars)
    overrides.textContent = theme.cssVars;
}
