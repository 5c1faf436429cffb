import type { SessionSearchField, SessionSearchResult } from '@ostral/core/sessions/session-search-result';
import { typedPattern } from '@ostral/core/text/typed-pattern';
import MiniSearch, { type MatchInfo, type SearchResult } from 'minisearch';
import { distinctWords } from './distinct-words';
import { extractSnippet } from './snippet';

type SessionSearchDocument = { id: string } & Record<SessionSearchField, string>;

type LongField = 'content' | 'cards';

interface IndexedSession {
  readonly document: SessionSearchDocument;
  /** Those of the long texts, as `readWords` last found them. */
  readonly words: Record<LongField, string>;
}

/** A hit is shown for the first of these that matched. */
const SEARCHABLE_FIELDS: SessionSearchField[] = ['title', 'preview', 'content', 'cards', 'labels'];
const NO_WORDS: IndexedSession['words'] = { content: '', cards: '' };

const indexedText = ({ document, words }: IndexedSession, field: SessionSearchField) =>
  field === 'content' || field === 'cards' ? words[field] : document[field];

function primaryMatchField(match: MatchInfo): SessionSearchField {
  const matched = Object.values(match).flat();
  return SEARCHABLE_FIELDS.find((field) => matched.includes(field)) ?? 'content';
}

function toResult(
  document: SessionSearchDocument,
  matchField: SessionSearchField,
  terms: Iterable<string>,
): SessionSearchResult {
  // The title stands beside it.
  const snippet = matchField === 'title' ? document.preview : extractSnippet(document[matchField], terms);
  return { sessionId: document.id, title: document.title, matchField, snippet };
}

/** Finds sessions by whole words, by any part of a word, and by near misses. */
export class SessionSearchIndex {
  private readonly sessions = new Map<string, IndexedSession>();
  /** Those whose words are behind their texts. */
  private readonly unread = new Set<string>();
  private reading: Promise<void> | undefined;
  private readonly index = new MiniSearch<IndexedSession>({
    fields: SEARCHABLE_FIELDS,
    extractField: (session, field) =>
      field === 'id' ? session.document.id : indexedText(session, field as SessionSearchField),
    searchOptions: {
      fuzzy: (term) => term.length > 3 && 0.2,
      maxFuzzy: 1,
      combineWith: 'AND',
    },
  });

  /** Keeps the conversation's text where none is given. */
  upsert(update: Omit<SessionSearchDocument, 'content'> & { content?: string }): void {
    const known = this.sessions.get(update.id);
    const document = { content: '', ...known?.document, ...update };
    if (document.content !== known?.document.content || document.cards !== known.document.cards)
      this.unread.add(update.id);
    this.replace(update.id, { document, words: known?.words ?? NO_WORDS });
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

  /**
   * Looks in the sessions with these `ids`. First come those that hold the very words, then those that hold them as parts
   * of others, then near misses, each in the order of `ids`: a score would tell little more than how short a text is.
   * A figure has no near misses: "250,00" is another amount than "205,00", and not "250 people at 1:00" either.
   */
  search(query: string, ids: readonly string[], limit = 10): SessionSearchResult[] {
    const results = new Map<string, SessionSearchResult>();
    const trimmed = query.trim().normalize('NFC');
    for (const result of trimmed ? this.findResults(trimmed, ids) : []) {
      if (!results.has(result.sessionId)) results.set(result.sessionId, result);
      if (results.size === limit) break;
    }
    return [...results.values()];
  }

  private async readNewWords(): Promise<void> {
    for (const id of this.unread) {
      this.unread.delete(id);
      const { content, cards } = this.sessions.get(id)?.document ?? NO_WORDS;
      const words = { content: await distinctWords(content), cards: await distinctWords(cards) };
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

  /** A session comes once for each way in which it matches. */
  private *findResults(query: string, ids: readonly string[]): Generator<SessionSearchResult> {
    const hits = new Map<string, SearchResult>(this.index.search(query).map((hit) => [hit.id, hit]));
    const documents = ids.flatMap((id) => this.sessions.get(id)?.document ?? []);
    // Behind "Berg," as in "Berg, Bo", the text may have no comma.
    const parts = query.split(/[,;]?\s+/);
    const patterns = parts.map((part) => new RegExp(typedPattern(part), 'i'));
    const figures = patterns.filter((_, index) => /\d/.test(parts[index] ?? ''));
    const fieldsOf = (document: SessionSearchDocument, wanted: RegExp[]) =>
      wanted.map((part) => SEARCHABLE_FIELDS.find((field) => part.test(document[field])));
    function* findWhole(document: SessionSearchDocument) {
      const [first, ...others] = fieldsOf(document, patterns);
      if (first && others.every(Boolean)) yield toResult(document, first, parts);
    }

    for (const document of documents) {
      const hit = hits.get(document.id);
      if (hit?.queryTerms.every((term) => hit.terms.includes(term))) yield* findWhole(document);
    }
    for (const document of documents) yield* findWhole(document);
    for (const document of documents) {
      const hit = hits.get(document.id);
      if (hit && fieldsOf(document, figures).every(Boolean))
        yield toResult(document, primaryMatchField(hit.match), hit.terms);
    }
  }
}
