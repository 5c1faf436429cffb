import { searchKey } from '@ostral/core/text/search-key';

/** How well a row's text matches the query, from 0 (not at all) to 1. Every word of the query has to occur in it. */
function scoreText(text: string, query: string): number {
  const haystack = searchKey(text);
  const needle = searchKey(query.trim());
  if (haystack.startsWith(needle)) return 1;
  if (haystack.includes(` ${needle}`)) return 0.8;
  return needle.split(/\s+/).every((word) => haystack.includes(word)) ? 0.5 : 0;
}

/** The items that match, best first and otherwise in their order. Ids are not searched: they would match noise. */
export function filterPaletteItems<Item extends { label: string; keywords?: string[] }>(
  items: Item[],
  query: string,
): Item[] {
  return items
    .map((item) => ({ item, score: scoreText([item.label, ...(item.keywords ?? [])].join(' '), query) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ item }) => item);
}
