import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import type { SessionSearchResult } from '@ostral/core/sessions/session-search-result';
import { searchLog } from '@ostral/shared/logging/logger';
import { SessionSearchIndex } from '@ostral/shared/search/session-search-index';
import { entryText, extractConversationText } from '@ostral/shared/search/transcript-text';
import { readStoredTranscript } from '../read-stored-transcript';
import type { SessionInstance } from '../session-instance';
import type { SessionRegistry } from '../session-registry';
import type { SessionPersistenceService } from '../store/session-persistence-service';

const MAX_RESULTS = 10;
const SESSIONS_PER_SLICE = 16;

type SearchedSession = Pick<
  SessionInstance,
  'id' | 'name' | 'preview' | 'label' | 'isArchived' | 'hidden' | 'messagesLoaded' | 'entries'
>;

const isSearchEligible = ({ isArchived, hidden }: SearchedSession) => !isArchived && !hidden;

function headerOf({ id, name = '', preview = '', label = '' }: SearchedSession) {
  return { id, title: name, preview, labels: label };
}

/** Finds sessions by what was said in them. Start-up indexes only headers; the first search starts on the text. */
export class SessionSearchService {
  private readonly index = new SessionSearchIndex();
  /** A turn writes its session many times, so indexing its whole text is put off until somebody searches. */
  private readonly changed = new Map<string, SearchedSession>();
  /** Those whose text is indexed. One that comes out of the archive is not among them. */
  private readonly readSessionIds = new Set<string>();
  private pass: Promise<void> | undefined;

  constructor(
    private readonly store: SessionPersistenceService,
    private readonly sessions: SessionRegistry,
  ) {}

  indexAllHeaders(sessions: Iterable<SearchedSession>): void {
    const headers = [...sessions].filter(isSearchEligible).map(headerOf);
    this.index.indexAllHeaders(headers);
    this.readSessionIds.clear();
    searchLog.info(`Search index: indexed ${headers.length} session headers`);
  }

  updateForSession(session: SearchedSession): void {
    if (isSearchEligible(session)) this.changed.set(session.id, session);
    else this.removeSession(session.id);
  }

  removeSession(sessionId: string): void {
    this.changed.delete(sessionId);
    this.readSessionIds.delete(sessionId);
    this.index.removeSession(sessionId);
  }

  /** Answers from what is indexed so far, but finds nothing only once all texts have been read. */
  async search(query: string, workspaceId: string): Promise<SessionSearchResult[]> {
    const pass = this.startBackgroundContentIndex();
    const results = this.searchIndex(query, workspaceId);
    if (results.length > 0) return results;
    await pass;
    return this.searchIndex(query, workspaceId);
  }

  private searchIndex(query: string, workspaceId: string): SessionSearchResult[] {
    for (const session of this.changed.values()) this.indexFromMemory(session);
    this.changed.clear();
    return this.index.search(query, MAX_RESULTS, (id) => {
      const session = this.sessions.get(id);
      return session?.workspace.id === workspaceId && isSearchEligible(session);
    });
  }

  /** Resolves when the pass is over, and never rejects. After a failure the next search goes on behind that session. */
  private async startBackgroundContentIndex(): Promise<void> {
    const unread = this.sessions
      .list()
      .filter((session) => isSearchEligible(session) && !this.readSessionIds.has(session.id));
    if (unread.length > 0)
      this.pass ??= this.indexContents(unread)
        .catch((error: unknown) => searchLog.warn('Search index: lazy content indexing failed', error))
        .finally(() => {
          this.pass = undefined;
        });
    await this.pass;
  }

  private indexFromMemory(session: SearchedSession): void {
    const header = headerOf(session);
    if (session.messagesLoaded)
      this.index.upsert({ ...header, content: session.entries.map(entryText).filter(Boolean).join('\n') });
    else this.index.updateMetadata(session.id, header);
  }

  private async indexContents(sessions: readonly SessionInstance[]): Promise<void> {
    for (const [position, session] of sessions.entries()) {
      this.readSessionIds.add(session.id);
      const stored = session.messagesLoaded
        ? undefined
        : await readStoredTranscript(this.store, session, { withoutToolDisplay: true });
      // The stored text is cut short, so it never replaces that of a session which is in memory by now.
      if (session.messagesLoaded) this.indexFromMemory(session);
      else if (stored?.entries.length)
        this.index.upsert({ ...headerOf(session), content: extractConversationText(stored.entries) });
      if ((position + 1) % SESSIONS_PER_SLICE === 0) await yieldToEventLoop();
    }
    searchLog.info(`Search index: indexed the content of ${sessions.length} sessions`);
    await this.index.vacuum();
  }
}
