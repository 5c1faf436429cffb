import type { WorkspaceNews } from '@ostral/contract/resources/workspaces';
import { starterOf } from '@ostral/core/sessions/session-starter';
import { isWaitingForUser } from '@ostral/core/sessions/waiting-for-user';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import type { SessionContext } from '../sessions/session-context';
import type { SessionInstance } from '../sessions/session-instance';

interface Mark {
  workspaceId: string;
  /** The runs of an automation, or of the heartbeat, share one. */
  row: string;
  kind: 'waiting' | 'unread';
}

/**
 * Counts in every workspace the chats that wait for the user or are unread, since a window knows those of its own alone.
 * What runs in the background counts only while it waits.
 */
export class WorkspaceNewsService {
  private readonly marks = new Map<string, Mark>();
  /** By workspace, the chats whose drafts are open. Null stands for none. */
  private drafters = new Map<string, readonly (string | null)[]>();
  private reading: Promise<unknown> | undefined;
  private news: WorkspaceNews[] = [];

  constructor(
    private readonly context: Pick<SessionContext, 'sessions' | 'authRequests' | 'events' | 'services'>,
    private readonly onChanged: () => void,
  ) {
    context.events.addUpdateListener(({ sessionId }) => {
      this.mark(sessionId);
      this.count();
    });
  }

  list(): WorkspaceNews[] {
    const ids = getWorkspaces().map(({ id }) => id);
    return this.news.filter(({ workspaceId }) => ids.includes(workspaceId));
  }

  /** Looks at every chat anew, and at the drafts, which are on the backend. Never rejects. */
  async refresh(): Promise<void> {
    const { services, sessions } = this.context;
    const reading = Promise.all(
      getWorkspaces().map(async ({ id }) => {
        const known = this.drafters.get(id) ?? [];
        const listed = await services.actionCardService?.listDrafters(id).catch(() => known);
        return [id, listed ?? known] as const;
      }),
    );
    this.reading = reading;
    const drafters = new Map(await reading);
    // A later reading knows better.
    if (this.reading !== reading) return;
    this.drafters = drafters;
    for (const id of new Set([...this.marks.keys(), ...sessions.keys()])) this.mark(id);
    this.count();
  }

  private mark(sessionId: string): void {
    const session = this.context.sessions.get(sessionId);
    const kind = session && this.kindOf(session);
    if (kind)
      this.marks.set(sessionId, {
        workspaceId: session.workspace.id,
        row: starterOf(session) ?? sessionId,
        kind,
      });
    else this.marks.delete(sessionId);
  }

  private kindOf(session: SessionInstance): Mark['kind'] | undefined {
    if (session.isArchived) return undefined;
    const signIns = this.context.authRequests.listSessionAuthRequestViews(session);
    const hasDraft = this.drafters.get(session.workspace.id)?.includes(session.id);
    if (hasDraft || isWaitingForUser(session.pendingUserActionRequests, signIns)) return 'waiting';
    return session.hasUnread && !session.hidden ? 'unread' : undefined;
  }

  private count(): void {
    const { sessions } = this.context;
    // The heartbeat shows the drafts whose chat is gone.
    const ownerless = [...this.drafters].flatMap(([workspaceId, drafters]): Mark[] =>
      drafters.some((id) => !id || !sessions.has(id))
        ? [{ workspaceId, row: 'heartbeat', kind: 'waiting' }]
        : [],
    );
    const marks = Map.groupBy([...this.marks.values(), ...ownerless], ({ workspaceId }) => workspaceId);
    const news = [...marks].map(([workspaceId, own]) => {
      const rowsOf = (kind: Mark['kind']) =>
        new Set(own.filter((mark) => mark.kind === kind).map(({ row }) => row));
      const waiting = rowsOf('waiting');
      const unread = [...rowsOf('unread')].filter((row) => !waiting.has(row));
      return { workspaceId, waiting: waiting.size, unread: unread.length };
    });
    if (JSON.stringify(news) === JSON.stringify(this.news)) return;
    this.news = news;
    this.onChanged();
  }
}
