import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { createLimit } from '@ostral/core/async/limit';
import { markdownPreview } from '@ostral/core/markdown/markdown-preview';
import { isFindable } from '@ostral/core/sessions/is-findable';
import type { SessionSearchReply } from '@ostral/core/sessions/session-search-result';
import { searchLog } from '@ostral/shared/logging/logger';
import { SessionSearchIndex } from '@ostral/shared/search/session-search-index';
import { actionCardText, conversationText } from '@ostral/shared/search/transcript-text';
import { readStoredTranscript } from '../read-stored-transcript';
import type { SessionInstance } from '../session-instance';
import type { SessionRegistry } from '../session-registry';
import type { SessionPersistenceService } from '../store/session-persistence-service';
import { withTableRows } from '../table-rows';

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

/** Its rows are in a file. */
const TABLE_WITHOUT_ROWS = /^```(?:datatable|spreadsheet)$/m;

interface KnownCard {
  text: string;
  changedAt: Date;
}

/**
 * Finds sessions by what was said in them, and by what their cards say now. Start-up indexes only headers; the first
 * searches read the texts.
 */
export class SessionSearchService {
  private readonly index = new SessionSearchIndex();
  /** A turn writes its session many times, so its text is not looked at until somebody searches. */
  private readonly changed = new Map<string, SearchedSession>();
  /** Those whose text is in the index, or on its way. */
  private readonly read = new Set<string>();
  private reading: Promise<void> | undefined;
  private readonly cards = new WeakMap<SearchedSession, Map<ActionCard['id'], KnownCard>>();
  /** By workspace. Empty once its cards are known. */
  private readonly cardReadings = new Map<string, Promise<void> | undefined>();

  constructor(
    private readonly store: SessionPersistenceService,
    private readonly sessions: SessionRegistry,
    private readonly listCards: (workspaceId: string) => Promise<ActionCard[]>,
  ) {}

  indexAllHeaders(sessions: Iterable<SearchedSession>): void {
    const headers = [...sessions].filter(isFindable).map((session) => this.headerOf(session));
    for (const header of headers) this.index.upsert(header);
    this.read.clear();
    this.cardReadings.clear();
    searchLog.info(`Search index: indexed ${headers.length} session headers`);
  }

  updateForSession(session: SearchedSession): void {
    if (isFindable(session)) this.changed.set(session.id, session);
    else this.removeSession(session.id);
  }

  updateForCard(card: ActionCard): void {
    const session = this.sessions.get(card.sessionId ?? '');
    if (!session) return;
    const cards = this.cards.get(session) ?? new Map<ActionCard['id'], KnownCard>();
    const known = cards.get(card.id);
    // It may have changed while all were being listed.
    if (known && known.changedAt > card.latestEventCreatedAt) return;
    this.cards.set(
      session,
      cards.set(card.id, { text: actionCardText(card), changedAt: card.latestEventCreatedAt }),
    );
    this.updateForSession(session);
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
    // Where the backend cannot be reached, only another query asks it again.
    if (!goesOn && !this.cardReadings.has(workspaceId))
      this.cardReadings.set(workspaceId, this.readCards(workspaceId));
    const listReadings = () => [this.reading, this.cardReadings.get(workspaceId)].filter(Boolean);
    if (goesOn && listReadings().length > 0) await Promise.race(listReadings());
    const isWhole = listReadings().length === 0 && this.listUnread().length === 0;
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

  private headerOf(session: SearchedSession) {
    const { id, name = '', preview = '', label = '' } = session;
    const cards = [...(this.cards.get(session)?.values() ?? [])].map(({ text }) => text).join('\n');
    return { id, title: name, preview: markdownPreview(preview), labels: label, cards };
  }

  private takeChanges(): void {
    for (const session of this.changed.values()) {
      const content = session.messagesLoaded ? conversationText(session.entries) : undefined;
      if (content && TABLE_WITHOUT_ROWS.test(content)) this.read.delete(session.id);
      else if (session.messagesLoaded) this.read.add(session.id);
      this.index.upsert({ ...this.headerOf(session), ...(content !== undefined && { content }) });
    }
    this.changed.clear();
  }

  private listUnread(): SessionInstance[] {
    return this.sessions.list().filter((session) => isFindable(session) && !this.read.has(session.id));
  }

  /** Never rejects. */
  private async readCards(workspaceId: string): Promise<void> {
    try {
      for (const card of await this.listCards(workspaceId)) this.updateForCard(card);
      this.takeChanges();
      this.cardReadings.set(workspaceId, undefined);
    } catch (error) {
      this.cardReadings.delete(workspaceId);
      searchLog.warn(`Search index: failed to read the cards of workspace ${workspaceId}`, error);
    }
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
      // It may have been opened meanwhile.
      const { entries } = session.messagesLoaded ? session : stored;
      let content = conversationText(entries);
      if (TABLE_WITHOUT_ROWS.test(content))
        content = conversationText(await Promise.all(entries.map((entry) => withTableRows(entry, session))));
      // Or hidden or deleted.
      if (!isFindable(session) || !this.sessions.has(session.id)) return;
      this.index.upsert({ ...this.headerOf(session), content });
    } catch (error) {
      searchLog.warn(`Search index: failed to index the content of session ${session.id}`, error);
    }
  }
}
