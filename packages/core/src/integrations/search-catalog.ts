/*
 * Finds catalog items for a typed query in two passes and returns the items themselves, best score
 * first. MiniSearch scores whole words, beginnings of words and near misses. A pattern made from
 * the query then tests the same fields and adds items that the index did not return. Both passes
 * fill one map keyed by item id, and the index is built anew for each search.
 */
import MiniSearch from 'minisearch';
import { namePattern } from '../text/typed-pattern';

export interface CatalogItem {
  id: string;
  name: string;
  provider: string;
  category?: string;
  keywords?: readonly string[];
  icon?: string;
}

const FIELDS = ['name', 'keywords', 'category', 'provider', 'slug'] as const;
const BOOSTS = { name: 3, keywords: 2, category: 1.5, provider: 1, slug: 1 };
/** The share of the best score that a hit must reach. */
const RELEVANCE_FLOOR = 0.2;
const MIN_SUBSTRING_LENGTH = 2;
const MIN_FUZZY_LENGTH = 4;

type SearchDocument = Record<'id' | (typeof FIELDS)[number], string>;

function toDocument({ id, name, keywords = [], category = '', provider }: CatalogItem): SearchDocument {
  return { id, name, keywords: keywords.join(' '), category, provider, slug: id };
}

/** Scores by item id, best first. */
function scoreByTerms(documents: SearchDocument[], query: string, limit: number): Map<string, number> {
  const index = new MiniSearch<SearchDocument>({ fields: [...FIELDS] });
  index.addAll(documents);
  const hits = index.search(query, {
    boost: BOOSTS,
    prefix: true,
    // Terms of up to three letters get no tolerance for typos. From four on it is a fifth of the
    // length, rounded, and `maxFuzzy` caps it at one edit.
    fuzzy: (term) => term.length >= MIN_FUZZY_LENGTH && 0.2,
    maxFuzzy: 1,
    combineWith: 'AND',
  });
  // With a best score of 10, hits below 2 are dropped. Without hits the floor is 0 and the map
  // stays empty.
  const floor = (hits[0]?.score ?? 0) * RELEVANCE_FLOOR;
  const kept = hits.filter(({ score }) => score >= floor).slice(0, limit);
  return new Map(kept.map(({ id, score }) => [String(id), score]));
}

export function searchCatalog<Item extends CatalogItem>(
  items: readonly Item[],
  rawQuery: string,
  limit = Number.POSITIVE_INFINITY,
): readonly Item[] {
  const query = rawQuery.trim().toLowerCase();
  if (!query) return items;
  // MiniSearch throws on a repeated id, so duplicates are merged first, and the last item with an
  // id is the one kept.
  const itemsById = new Map(items.map((item) => [item.id, item]));
  const documents = [...itemsById.values()].map(toDocument);
  const scores = scoreByTerms(documents, query, limit);

  // The index knows only the starts of words, and "mail" should find "Gmail".
  const part = namePattern(query);
  for (const document of query.length >= MIN_SUBSTRING_LENGTH ? documents : []) {
    // Hits from the index take their places first, and this pass fills only what `limit` leaves
    // over.
    if (scores.size >= limit) break;
    // `FIELDS` runs from the highest boost to the lowest, so the first match is the strongest: a
    // name scores 3 / 2 = 1.5, a category 0.75.
    const field = FIELDS.find((name) => part.test(document[name]));
    if (field && !scores.has(document.id)) scores.set(document.id, BOOSTS[field] / 2);
  }
  return [...scores].sort(([, a], [, b]) => b - a).flatMap(([id]) => itemsById.get(id) ?? []);
}
