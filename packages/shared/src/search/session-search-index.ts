import type { SessionSearchField, SessionSearchResult } from '@ostral/core/sessions/session-search-result';
import { escapePattern } from '@ostral/core/text/escape-pattern';
import MiniSearch, { type MatchInfo } from 'minisearch';
import { distinctWords } from './distinct-words';
import { extractSnippet } from './snippet';

type SessionSearchDocument = { id: string } & Record<SessionSearchField, string>;

interface IndexedSession {
  readonly document: SessionSearchDocument;
  /** Those of the content, as `readWords` last found them. */
  readonly words: string;
}

/** A hit is shown for the first of these that matched. */
const SEARCHABLE_FIELDS: SessionSearchField[] = ['title', 'preview', 'content', 'labels'];
const FIELD_BOOSTS = { title: 2, preview: 1.5, content: 1, labels: 1 };
const RELATIVE_SCORE_FLOOR = 0.2;
const SUBSTRING_MIN_QUERY = 2;
const SUBSTRING_SCORE_FACTOR = 0.5;

const indexedText = ({ document, words }: IndexedSession, field: SessionSearchField) =>
  field === 'content' ? words : document[field];

function primaryMatchField(match: MatchInfo): SessionSearchField {
  const matched = Object.values(match).flat();
  return SEARCHABLE_FIELDS.find((field) => matched.includes(field)) ?? 'content';
}

function toResult(
  document: SessionSearchDocument,
  score: number,
  matchField: SessionSearchField,
  terms: Iterable<string>,
): SessionSearchResult {
  const snippet = extractSnippet(document[matchField], terms);
  return { sessionId: document.id, score, title: document.title, matchField, snippet };
}

/** Finds sessions by whole words, prefixes and near misses first, then by any part of a word. */
export class SessionSearchIndex {
  private readonly sessions = new Map<string, IndexedSession>();
  /** Those whose words are behind their content. */
  private readonly unread = new Set<string>();
  private reading: Promise<void> | undefined;
  private readonly index = new MiniSearch<IndexedSession>({
    fields: SEARCHABLE_FIELDS,
    extractField: (session, field) =>
      field === 'id' ? session.document.id : indexedText(session, field as SessionSearchField),
    searchOptions: {
      boost: FIELD_BOOSTS,
      prefix: true,
      fuzzy: (term) => term.length > 3 && 0.2,
      maxFuzzy: 1,
      combineWith: 'AND',
    },
  });

  /** Keeps the conversation's text where none is given. */
  upsert(update: Omit<SessionSearchDocument, 'content'> & { content?: string }): void {
    if (update.content !== undefined) this.unread.add(update.id);
    const known = this.sessions.get(update.id);
    const document = { content: '', ...known?.document, ...update };
    this.replace(update.id, { document, words: known?.words ?? '' });
  }

  /** Until this resolves, a new text is found by any part of it, but not by a near miss. */
  readWords(): Promise<void> {
    this.reading ??= this.readNewWords().finally(() => {
      this.reading = undefined;
    });
    return this.reading;
  }

  removeSession(id: string): void {
    const session = this.sessions.get(id);
    if (session) this.index.remove(session);
    this.sessions.delete(id);
  }

  /** `accepts` is asked before the limit applies, so that sessions it refuses take no places. */
  search(query: string, limit = 10, accepts: (id: string) => boolean = () => true): SessionSearchResult[] {
    const trimmed = query.trim().normalize('NFC');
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

  private async readNewWords(): Promise<void> {
    for (const id of this.unread) {
      this.unread.delete(id);
      const words = await distinctWords(this.sessions.get(id)?.document.content ?? '');
      const session = this.sessions.get(id);
      if (session) this.replace(id, { ...session, words });
    }
  }

  private replace(id: string, session: IndexedSession): void {
    const known = this.sessions.get(id);
    this.sessions.set(id, session);
    if (
      known &&
      SEARCHABLE_FIELDS.every((field) => indexedText(known, field) === indexedText(session, field))
    )
      return;
    if (known) this.index.remove(known);
    this.index.add(session);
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
      .flatMap(({ id, score, match, terms, queryTerms }) => {
        const document = this.sessions.get(id)?.document;
        // A short term can begin thousands of the words in a long text.
        const sought = new Set(terms.map((term) => queryTerms.find((part) => term.startsWith(part)) ?? term));
        return document ? toResult(document, score, primaryMatchField(match), sought) : [];
      });
  }

  private searchSubstrings(
    query: string,
    limit: number,
    accepts: (id: string) => boolean,
  ): SessionSearchResult[] {
    const terms = query.split(/\s+/);
    const patterns = terms.map((term) => new RegExp(escapePattern(term), 'i'));
    const results: SessionSearchResult[] = [];
    for (const [id, { document }] of this.sessions) {
      if (results.length >= limit) break;
      const field =
        accepts(id) &&
        SEARCHABLE_FIELDS.find((name) => patterns.every((pattern) => pattern.test(document[name])));
      if (field) results.push(toResult(document, FIELD_BOOSTS[field] * SUBSTRING_SCORE_FACTOR, field, terms));
    }
    return results;
  }
}
