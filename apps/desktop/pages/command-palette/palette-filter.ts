import { namePattern } from '@ostral/core/text/typed-pattern';
import type { PaletteItem } from './palette-item';

/** Not after a letter of the scripts that put blanks between words. */
const WORD_START = String.raw`(?<![\w\u00c0-\u0dff])`;

/**
 * How well a row's text matches the query, from 0 (not at all) to 1. Every word of the query has to occur in it, and in
 * a command at the start of a word: Enter must not quit for who looks for "it".
 */
function createScorer(query: string): (text: string, isCommand?: boolean) => number {
  const [atStart, atWord] = [namePattern(query, '^'), namePattern(query, WORD_START)];
  const words = query.split(/\s+/);
  const parts = words.map((word) => namePattern(word));
  const starts = words.map((word) => namePattern(word, WORD_START));
  return (text, isCommand) => {
    if (atStart.test(text)) return 1;
    if (atWord.test(text)) return 0.8;
    return (isCommand ? starts : parts).every((word) => word.test(text)) ? 0.5 : 0;
  };
}

/** The items that match, best first and otherwise in their order. Ids are not searched: they would match noise. */
export function filterPaletteItems(items: PaletteItem[], query: string): PaletteItem[] {
  const scoreText = createScorer(query.trim());
  return items
    .map((item) => ({
      item,
      score:
        scoreText([item.label, ...(item.keywords ?? [])].join(' '), item.isCommand) ||
        scoreText(item.content ?? '') / 10,
    }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ item }) => item);
}
