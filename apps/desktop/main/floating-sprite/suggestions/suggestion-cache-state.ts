/*
 * Remembers the proposals last made for each combination of connection, application and site, in
 * memory only. A caller asks findByTitle first, which needs no window text, then findByContent
 * with the text, and calls store after a fresh answer. Both lookups share one map, whose insertion
 * order decides what is dropped when it is full.
 */
import { extractHost, type FocusedAppSnapshot } from '../focus/focused-app';
import { followLog } from '../follow-log';
import type { ProposedSuggestion } from './suggestion-tool';

/**
 * A matching title says little about the content, so it is believed for two minutes, while
 * matching content is believed for ten.
 */
const SUGGESTION_CACHE_TITLE_TTL_MS = 120_000;
const SUGGESTION_CACHE_CONTENT_TTL_MS = 600_000;
/**
 * For two sets of 12 shingles, 8 in common give 8/16 = 0.5 and match, while 7 give 7/17 = 0.41 and
 * do not.
 */
const SUGGESTION_SIMILARITY_THRESHOLD = 0.45;
const SUGGESTION_CACHE_MAX_ENTRIES = 50;
const MAX_TITLE_CHARS = 80;

interface SuggestionCacheEntry {
  suggestions: ProposedSuggestion[];
  cachedAt: number;
  normalizedTitle: string;
  shingles: Set<string>;
}

/** The tabs of one site share an entry; different sites in one browser do not. */
function bucketKey(connectionSlug: string, { bundleId, url }: FocusedAppSnapshot): string {
  // The connection is part of the key, so a change of connection does not bring back another one's
  // proposals. An application without an address has a single entry.
  return [connectionSlug, bundleId, extractHost(url) ?? ''].join('|');
}

/** An unread count, as in "Inbox (3)", does not make another screen. */
function normalizeTitleForCache({ title }: FocusedAppSnapshot): string {
  // The count goes before the spaces are collapsed, so the gap it leaves closes too: "Inbox (3) -
  // Mail" becomes "Inbox - Mail".
  return title
    .replace(/\(\d+\)/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, MAX_TITLE_CHARS);
}

/** Every run of three words in the window's title and text. */
function buildShingles(app: FocusedAppSnapshot, visibleText: string): Set<string> {
  const words = `${normalizeTitleForCache(app)} ${visibleText}`.toLowerCase().match(/\S+/g) ?? [];
  if (words.length < 3) return new Set(words);
  // Five words give three overlapping runs, starting at words one, two and three.
  return new Set(words.slice(2).map((_, start) => words.slice(start, start + 3).join(' ')));
}

function jaccardSimilarity(a: Set<string>, b: Set<string>): number {
  const shared = [...a].filter((shingle) => b.has(shingle)).length;
  const all = a.size + b.size - shared;
  // Two empty sets count as the same screen, which also avoids dividing by zero.
  return all === 0 ? 1 : shared / all;
}

/** Spares a model call when the panel is opened again on much the same screen. */
export class SuggestionCacheState {
  /** The entry written longest ago comes first. */
  private readonly entries = new Map<string, SuggestionCacheEntry>();

  findByTitle(connectionSlug: string, app: FocusedAppSnapshot): ProposedSuggestion[] | undefined {
    const entry = this.entries.get(bucketKey(connectionSlug, app));
    // A missing entry fails this test as well, because undefined never equals a string.
    if (entry?.normalizedTitle !== normalizeTitleForCache(app)) return undefined;
    const ageMs = Date.now() - entry.cachedAt;
    if (ageMs >= SUGGESTION_CACHE_TITLE_TTL_MS) return undefined;
    followLog.info('llm suggest cache hit (title)', { ageMs });
    return entry.suggestions;
  }

  findByContent(connectionSlug: string, app: FocusedAppSnapshot, visibleText: string) {
    const key = bucketKey(connectionSlug, app);
    const entry = this.entries.get(key);
    if (!entry) return undefined;
    const ageMs = Date.now() - entry.cachedAt;
    if (ageMs >= SUGGESTION_CACHE_CONTENT_TTL_MS) return undefined;
    const similarity = jaccardSimilarity(entry.shingles, buildShingles(app, visibleText));
    const facts = { ageMs, similarity: Number(similarity.toFixed(2)) };
    if (similarity < SUGGESTION_SIMILARITY_THRESHOLD) {
      followLog.info('llm suggest content diverged', facts);
      return undefined;
    }
    followLog.info('llm suggest cache hit (content)', facts);
    // Takes over the new title, so that the next lookup can match by title alone. The time and the
    // shingles stay those of the model's answer: hits do not prolong its life, and slow drift is
    // measured from the original screen.
    this.write(key, { ...entry, normalizedTitle: normalizeTitleForCache(app) });
    return entry.suggestions;
  }

  store(
    connectionSlug: string,
    app: FocusedAppSnapshot,
    visibleText: string,
    suggestions: ProposedSuggestion[],
  ) {
    this.write(bucketKey(connectionSlug, app), {
      suggestions,
      cachedAt: Date.now(),
      normalizedTitle: normalizeTitleForCache(app),
      shingles: buildShingles(app, visibleText),
    });
  }

  private write(key: string, entry: SuggestionCacheEntry): void {
    // Setting an existing key would keep its old place in the map. Deleting it first moves it to
    // the end, so the first key is the one to drop.
    this.entries.delete(key);
    this.entries.set(key, entry);
    const [oldest] = this.entries.keys();
    if (oldest && this.entries.size > SUGGESTION_CACHE_MAX_ENTRIES) this.entries.delete(oldest);
  }
}
