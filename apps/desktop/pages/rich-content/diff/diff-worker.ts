/*
 * Answers each request with its lines split into runs that have a light and a dark colour.
 */
import { DIFF_THEMES, loadHighlighter, registerDiffThemes } from '../code/highlighter';
import type { ColouredToken, HighlightAnswer, HighlightRequest } from './highlight-protocol';

registerDiffThemes();

async function highlight({ language, lines }: HighlightRequest): Promise<ColouredToken[][]> {
  // Both themes have to be loaded before the text is coloured in both at once.
  await loadHighlighter(language, DIFF_THEMES.light);
  const { highlighter, lang } = await loadHighlighter(language, DIFF_THEMES.dark);
  // Joined, so that a comment or string spanning several lines is recognised.
  return highlighter
    .codeToTokensWithThemes(lines.join('\n'), { lang, themes: DIFF_THEMES, tokenizeMaxLineLength: 2000 })
    .map((line) =>
      line.map(({ content, variants }) => ({
        text: content,
        light: variants.light?.color,
        dark: variants.dark?.color,
      })),
    );
}

self.addEventListener('message', async ({ data: request }: MessageEvent<HighlightRequest>) => {
  // A failure is answered too; with no tokens the lines stay plain.
  const tokens = await highlight(request).catch((error) => {
    console.warn(`Failed to highlight a ${request.language} diff:`, error);
    return [];
  });
  self.postMessage({ id: request.id, tokens } satisfies HighlightAnswer);
});
