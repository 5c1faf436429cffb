import type { SessionSearchField, SessionSearchResult } from '@ostral/core/sessions/session-search-result';
import MiniSearch, { type MatchInfo } from 'minisearch';
import { extractSnippet } from './snippet';

type Texts = Record<SessionSearchField, string>;
export type SessionSearchDocument = { id: string } & Texts;

interface CachedDocument {
  document: SessionSearchDocument;
  /** Made once, so that a search never lower-cases a document. */
  lower: Texts;
}

/** A hit is shown for the first of these that matched. */
const SEARCHABLE_FIELDS: SessionSearchField[] = ['title', 'preview', 'content', 'labels'];
const FIELD_BOOSTS = { title: 2, preview: 1.5, content: 1, labels: 1 };
const RELATIVE_SCORE_FLOOR = 0.2;
const SUBSTRING_MIN_QUERY = 2;
const SUBSTRING_SCORE_FACTOR = 0.5;

function primaryMatchField(match: MatchInfo): SessionSearchField {
  const matched = Object.values(match).flat();
  return SEARCHABLE_FIELDS.find((field) => matched.includes(field)) ?? 'content';
}

function toResult(
  { document, lower }: CachedDocument,
  score: number,
  matchField: SessionSearchField,
  terms: readonly string[],
): SessionSearchResult {
  const snippet = extractSnippet(document[matchField], lower[matchField], terms);
  return { sessionId: document.id, score, title: document.title, matchField, snippet };
}

/** Finds sessions by whole words, prefixes and near misses first, then by any part of a word. */
export class SessionSearchIndex {
  private readonly cache = new Map<string, CachedDocument>();
  private readonly index = new MiniSearch<SessionSearchDocument>({
    fields: SEARCHABLE_FIELDS,
    // A clean-up must not run between the replacements of a bulk pass.
    autoVacuum: false,
    searchOptions: {
      boost: FIELD_BOOSTS,
      prefix: true,
      fuzzy: (term) => term.length > 3 && 0.2,
      maxFuzzy: 1,
      combineWith: 'AND',
    },
  });

  has(id: string): boolean {
    return this.cache.has(id);
  }

  upsert(document: SessionSearchDocument): void {
    const { id, title, preview, content, labels } = document;
    if (this.has(id)) this.index.discard(id);
    this.index.add(document);
    const lower = {
      title: title.toLowerCase(),
      preview: preview.toLowerCase(),
      content: content.toLowerCase(),
      labels: labels.toLowerCase(),
    };
    this.cache.set(id, { document, lower });
  }

  /** Needs no transcript, so the search works right after start-up. */
  indexAllHeaders(headers: Iterable<Omit<SessionSearchDocument, 'content'>>): void {
    for (const header of headers) this.upsert({ ...header, content: '' });
  }

  /** Keeps the conversation text that is already indexed. */
  updateMetadata(id: string, metadata: Omit<Texts, 'content'>): void {
    this.upsert({ ...metadata, id, content: this.cache.get(id)?.document.content ?? '' });
  }

  removeSession(id: string): void {
    if (this.cache.delete(id)) this.index.discard(id);
  }

  /** `accepts` is asked before the limit applies, so that sessions it refuses take no places. */
  search(query: string, limit = 10, accepts: (id: string) => boolean = () => true): SessionSearchResult[] {
    const trimmed = query.trim();
    if (!trimmed) return [];
    const results = this.searchFullText(trimmed, limit, accepts);
    if (trimmed.length < SUBSTRING_MIN_QUERY) return results;
    const found = new Set(results.map(({ sessionId }) => sessionId));
    const further = this.searchSubstrings(
      trimmed,
      limit - results.length,
      (id) => !found.has(id) && accepts(id),
    );
    return [...results, ...further].sort((a, b) => b.score - a.score);
  }

  /** Frees what replaced and removed documents left behind. */
  vacuum(): Promise<void> {
    return this.index.vacuum();
  }

  private searchFullText(
    query: string,
    limit: number,
    accepts: (id: string) => boolean,
  ): SessionSearchResult[] {
    const hits = this.index.search(query, { filter: ({ id }) => accepts(id) });
    const floor = (hits[0]?.score ?? 0) * RELATIVE_SCORE_FLOOR;
    return hits
      .filter(({ score }) => score >= floor)
      .slice(0, limit)
      .flatMap(({ id, score, match, terms }) => {
        const cached = this.cache.get(id);
        return cached ? toResult(cached, score, primaryMatchField(match), terms) : [];
      });
  }

  private searchSubstrings(
    query: string,
    limit: number,
    accepts: (id: string) => boolean,
  ): SessionSearchResult[] {
    const terms = query.toLowerCase().split(/\s+/);
    const results: SessionSearchResult[] = [];
    for (const [id, cached] of this.cache) {
      if (results.length >= limit) break;
      const field =
        accepts(id) &&
        SEARCHABLE_FIELDS.find((name) => terms.every((term) => cached.lower[name].includes(term)));
      if (field) results.push(toResult(cached, FIELD_BOOSTS[field] * SUBSTRING_SCORE_FACTOR, field, terms));
    }
    return results;
  }
}
