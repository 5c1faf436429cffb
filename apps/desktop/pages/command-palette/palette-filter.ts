import { namePattern } from '@ostral/core/text/typed-pattern';
import type { PaletteItem } from './palette-item';

/** How well a row's text matches the query, from 0 (not at all) to 1. Every word of the query has to occur in it. */
function createScorer(query: string): (text: string) => number {
  const [atStart, atWord] = [namePattern(query, '^'), namePattern(query, ' ')];
  const words = query.split(/\s+/).map((word) => namePattern(word));
  return (text) => {
    if (atStart.test(text)) return 1;
    if (atWord.test(text)) return 0.8;
    return words.every((word) => word.test(text)) ? 0.5 : 0;
  };
}

/** The items that match, best first and otherwise in their order. Ids are not searched: they would match noise. */
export function filterPaletteItems<Item extends Pick<PaletteItem, 'label' | 'keywords' | 'content'>>(
  items: Item[],
  query: string,
): Item[] {
  const scoreText = createScorer(query.trim());
  return items
    .map((item) => ({
      item,
      score:
        scoreText([item.label, ...(item.keywords ?? [])].join(' ')) || scoreText(item.content ?? '') / 10,
    }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ item }) => item);
}
