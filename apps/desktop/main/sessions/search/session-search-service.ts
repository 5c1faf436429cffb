import { createLimit } from '@ostral/core/async/limit';
import { isFindable } from '@ostral/core/sessions/is-findable';
import type { SessionSearchReply } from '@ostral/core/sessions/session-search-result';
import { searchLog } from '@ostral/shared/logging/logger';
import { SessionSearchIndex } from '@ostral/shared/search/session-search-index';
import { conversationText } from '@ostral/shared/search/transcript-text';
import { readStoredTranscript } from '../read-stored-transcript';
import type { SessionInstance } from '../session-instance';
import type { SessionRegistry } from '../session-registry';
import type { SessionPersistenceService } from '../store/session-persistence-service';

/** As many as the palette has rows: a chat that comes again each week holds the same words every time. */
const MAX_RESULTS = 50;
/** Between two answers to a search. */
const TEXTS_AT_ONCE = 100;
const READS_AT_ONCE = 8;

type SearchedSession = Pick<
  SessionInstance,
  'id' | 'name' | 'preview' | 'label' | 'hidden' | 'triggeredBy' | 'todoTaskId' | 'messagesLoaded' | 'entries'
>;

/** A daily run must not push out the user's own chats. */
const placeOf = ({ isArchived, hidden }: SessionInstance) => (isArchived ? 2 : Number(hidden ?? false));

const latestFirst = (a: SessionInstance, b: SessionInstance) =>
  (b.lastMessageAt ?? 0) - (a.lastMessageAt ?? 0);

function headerOf({ id, name = '', preview = '', label = '' }: SearchedSession) {
  return { id, title: name, preview, labels: label };
}

/** Finds sessions by what was said in them. Start-up indexes only headers; the first searches read the texts. */
export class SessionSearchService {
  private readonly index = new SessionSearchIndex();
  /** A turn writes its session many times, so its text is not looked at until somebody searches. */
  private readonly changed = new Map<string, SearchedSession>();
  /** Those whose text is in the index, or on its way. */
  private readonly read = new Set<string>();
  private reading: Promise<void> | undefined;

  constructor(
    private readonly store: SessionPersistenceService,
    private readonly sessions: SessionRegistry,
  ) {}

  indexAllHeaders(sessions: Iterable<SearchedSession>): void {
    const headers = [...sessions].filter(isFindable).map(headerOf);
    for (const header of headers) this.index.upsert(header);
    this.read.clear();
    searchLog.info(`Search index: indexed ${headers.length} session headers`);
  }

  updateForSession(session: SearchedSession): void {
    if (isFindable(session)) this.changed.set(session.id, session);
    else this.removeSession(session.id);
  }

  removeSession(sessionId: string): void {
    this.changed.delete(sessionId);
    this.read.delete(sessionId);
    this.index.removeSession(sessionId);
  }

  /** Answers at once from the texts that have been read so far. One that `goesOn` waits until there are more. */
  async search(query: string, workspaceId: string, goesOn = false): Promise<SessionSearchReply> {
    this.takeChanges();
    if (this.listUnread().length > 0)
      this.reading ??= this.readSomeTexts().finally(() => {
        this.reading = undefined;
      });
    if (goesOn) await this.reading;
    const isWhole = !this.reading && this.listUnread().length === 0;
    const results = this.searchIndex(query, workspaceId);
    if (!isWhole) return { results, isWhole };
    const words = this.index.readWords();
    if (results.length > 0) return { results, isWhole };
    // It may be misspelt.
    await words;
    return { results: this.searchIndex(query, workspaceId), isWhole };
  }

  private searchIndex(query: string, workspaceId: string): SessionSearchReply['results'] {
    const sessions = this.sessions
      .list(workspaceId)
      .filter(isFindable)
      .sort((a, b) => placeOf(a) - placeOf(b) || latestFirst(a, b));
    const ids = sessions.map(({ id }) => id);
    return this.index.search(query, ids, MAX_RESULTS).map((result) => {
      const session = this.sessions.get(result.sessionId);
      return { ...result, isArchived: session?.isArchived ?? false, lastMessageAt: session?.lastMessageAt };
    });
  }

  private takeChanges(): void {
    for (const session of this.changed.values()) {
      if (session.messagesLoaded) this.read.add(session.id);
      this.index.upsert({
        ...headerOf(session),
        ...(session.messagesLoaded && { content: conversationText(session.entries) }),
      });
    }
    this.changed.clear();
  }

  private listUnread(): SessionInstance[] {
    return this.sessions.list().filter((session) => isFindable(session) && !this.read.has(session.id));
  }

  /** Begins with the latest. Never rejects. */
  private async readSomeTexts(): Promise<void> {
    const sessions = this.listUnread().sort(latestFirst).slice(0, TEXTS_AT_ONCE);
    const limit = createLimit(READS_AT_ONCE);
    await Promise.all(sessions.map((session) => limit(() => this.readText(session))));
  }

  private async readText(session: SessionInstance): Promise<void> {
    this.read.add(session.id);
    try {
      const stored = session.messagesLoaded
        ? session
        : await readStoredTranscript(this.store, session, { isForText: true });
      // It may have been hidden or deleted meanwhile, or opened.
      if (!isFindable(session) || !this.sessions.has(session.id)) return;
      const { entries } = session.messagesLoaded ? session : stored;
      this.index.upsert({ ...headerOf(session), content: conversationText(entries) });
    } catch (error) {
      searchLog.warn(`Search index: failed to index the content of session ${session.id}`, error);
    }
  }
}
