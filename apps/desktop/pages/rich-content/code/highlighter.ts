// This module is heavy. Import it with `import()`, or from a module that is itself loaded on first use.
import { createHighlighterCoreSync, type ThemeRegistration } from 'shiki/core';
import { createJavaScriptRegexEngine } from 'shiki/engine/javascript';
import { bundledLanguages } from 'shiki/langs';
import { bundledThemes } from 'shiki/themes';
import { withReadableColours } from './readable-theme';

export const DIFF_THEMES = { light: 'quelm-light', dark: 'quelm-dark' } as const;

type ThemeLoader = () => Promise<{ default: ThemeRegistration }>;

const languageLoaders = new Map(Object.entries(bundledLanguages));

const themeLoaders = new Map<string, ThemeLoader>(Object.entries(bundledThemes));

// The JavaScript engine spares the page the default engine's WebAssembly download.
const highlighter = createHighlighterCoreSync({
  langs: [],
  themes: [],
  engine: createJavaScriptRegexEngine({ forgiving: true }),
});

function transparentCopy(name: string, load: ThemeLoader): ThemeLoader {
  return async () => {
    const { default: theme } = await load();
    return {
      default: {
        ...theme,
        name,
        bg: 'transparent',
        colors: { ...theme.colors, 'editor.background': 'transparent' },
      },
    };
  };
}

/** Adds the themes that let a diff take the colour of the surface it sits on. */
export function registerDiffThemes(): void {
  if (themeLoaders.has(DIFF_THEMES.dark)) return;
  themeLoaders.set(DIFF_THEMES.dark, transparentCopy(DIFF_THEMES.dark, bundledThemes['github-dark']));
  themeLoaders.set(DIFF_THEMES.light, transparentCopy(DIFF_THEMES.light, bundledThemes['github-light']));
}

/** The highlighter with the theme and the language loaded. `lang` is "text" for a language it does not know. */
export async function loadHighlighter(language: string, theme: string) {
  const loadTheme = themeLoaders.get(theme);
  const loadLanguage = languageLoaders.get(language);
  if (!loadTheme) throw new Error(`Unknown code theme "${theme}"`);
  if (!highlighter.getLoadedThemes().includes(theme))
    await highlighter.loadTheme(withReadableColours((await loadTheme()).default));
  if (loadLanguage && !highlighter.getLoadedLanguages().includes(language))
    await highlighter.loadLanguage(loadLanguage);
  return { highlighter, lang: loadLanguage ? language : 'text' };
}

export async function renderCodeToHtml(code: string, language: string, theme: string): Promise<string> {
  const { lang } = await loadHighlighter(language, theme);
  return highlighter.codeToHtml(code, {
    lang,
    theme,
    tabindex: false,
    // Minified code would otherwise hold the page up.
    tokenizeMaxLineLength: 2000,
    // A language's first line also compiles its grammar. Cut short, it leaves all later lines in the wrong colour.
    tokenizeTimeLimit: 5000,
  });
}
