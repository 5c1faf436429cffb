import { escapeTagText } from '@ostral/core/text/escape-markup';
import { getShikiTheme } from '@ostral/core/themes/theme';
import { createContext, useContext, useEffect, useRef, useState } from 'react';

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

  // Streaming code only grows.
  const start = latest && key.startsWith(latest.key) ? latest : undefined;
  const startKey = start?.key;
  const nextRunAt = useRef(0);

  useEffect(() => {
    if (startKey === key) return;
    if (code.length > MAX_COLOURED_CHARS) return setLatest(undefined);
    const html = highlightCache.get(key);
    if (html !== undefined) return setLatest({ key, html });
    let wanted = true;
    async function run() {
      // Every run colours the whole code, so the longer that is, the longer the next one waits for more of it.
      nextRunAt.current = Date.now() + code.length / 10;
      try {
        const html = await highlight(key, code, language, theme);
        // Nobody asks for half a block again, and it would push out a whole one.
        if (startKey !== undefined) highlightCache.delete(startKey);
        if (wanted) setLatest({ key, html });
      } catch (error) {
        console.warn(`[CodeBlock] Failed to highlight ${language}:`, error);
        if (wanted) setLatest(undefined);
      }
    }
    const wait = startKey === undefined ? 0 : nextRunAt.current - Date.now();
    const timer = wait > 0 ? setTimeout(run, wait) : void run();
    return () => {
      wanted = false;
      clearTimeout(timer);
    };
  }, [key, startKey, code, language, theme]);

  if (cached !== undefined || !start) return cached;
  const rest = escapeTagText(key.slice(start.key.length));
  return start.html.replace(/(?:<\/code><\/pre>)?$/, (end) => rest + end);
}
