import { getShikiTheme } from '@ostral/core/themes/theme';
import { createContext, useContext, useEffect, useState } from 'react';

/** The name of the highlighter's theme, which the shell provides from the theme store. */
export const CodeThemeContext = createContext<string | null>(null);

const HIGHLIGHT_CACHE_MAX = 200;
/** Colouring takes the page's thread, and each word becomes an element. */
const MAX_COLOURED_CHARS = 100_000;

/** HTML by theme, language and code; first in, first out. */
const highlightCache = new Map<string, string>();

async function highlight(key: string, code: string, language: string, theme: string): Promise<string> {
  const { renderCodeToHtml } = await import('./highlighter');
  const html = await renderCodeToHtml(code, language, theme);
  highlightCache.set(key, html);
  const [oldest] = highlightCache.keys();
  if (oldest !== undefined && highlightCache.size > HIGHLIGHT_CACHE_MAX) highlightCache.delete(oldest);
  return html;
}

/** The code as coloured HTML; undefined while that is being made, when it cannot be, and for long code. */
export function useHighlightedCode(
  code: string,
  language: string,
  forcedTheme?: 'light' | 'dark',
): string | undefined {
  const isDark = forcedTheme ? forcedTheme === 'dark' : document.documentElement.classList.contains('dark');
  const theme = useContext(CodeThemeContext) ?? getShikiTheme(null, isDark);
  const key = `${theme}:${language}:${code}`;
  const cached = highlightCache.get(key);
  const [latest, setLatest] = useState<{ key: string; html: string }>();

  useEffect(() => {
    if (code.length > MAX_COLOURED_CHARS) return setLatest(undefined);
    const html = highlightCache.get(key);
    if (html !== undefined) return setLatest({ key, html });
    let wanted = true;
    highlight(key, code, language, theme).then(
      (html) => wanted && setLatest({ key, html }),
      (error) => {
        console.warn(`[CodeBlock] Failed to highlight ${language}:`, error);
        if (wanted) setLatest(undefined);
      },
    );
    return () => {
      wanted = false;
    };
  }, [key, code, language, theme]);

  // Streaming code only grows. Showing the previous result for a moment keeps its colours from flickering.
  return cached ?? (latest && key.startsWith(latest.key) ? latest.html : undefined);
}
