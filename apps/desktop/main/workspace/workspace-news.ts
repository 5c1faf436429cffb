import type { WorkspaceNews } from '@ostral/contract/resources/workspaces';
import { deriveLastMessageRole } from '@ostral/core/sessions/session-preview';
import { starterOf } from '@ostral/core/sessions/session-starter';
import { isWaitingForUser } from '@ostral/core/sessions/waiting-for-user';
import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import type { TodoTask } from '@ostral/core/tasks/task';
import { isTaskWaiting } from '@ostral/core/tasks/waiting-task';
import { getFeatureCapabilityEnabled } from '@ostral/shared/config/feature-gates';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import type { SessionContext } from '../sessions/session-context';
import type { SessionInstance } from '../sessions/session-instance';

interface WorkspaceNewsDeps {
  context: Pick<SessionContext, 'sessions' | 'authRequests' | 'events' | 'services'>;
  listOpenTasks(workspaceId: string): Promise<TodoTask[]>;
  listFailedFollowUps(workspaceId: string): Promise<ScheduledTaskDispatch[]>;
  onChanged(): void;
}

interface Mark {
  workspaceId: string;
  /** The runs of an automation, or of the heartbeat, share one. */
  row: string;
  kind: 'waiting' | 'unread';
}

/** What of a workspace is on the backend. */
interface BackendFacts {
  /** The chats with open drafts. Null stands for none. */
  drafters: readonly (string | null)[];
  openTasks: readonly TodoTask[];
  failedFollowUps: readonly ScheduledTaskDispatch[];
}

const NO_FACTS: BackendFacts = { drafters: [], openTasks: [], failedFollowUps: [] };

/**
 * Counts in every workspace the chats that wait for the user or are unread, since a window knows those of its own alone.
 * The heartbeat counts only while it waits: it has something new every day.
 */
export class WorkspaceNewsService {
  private readonly marks = new Map<string, Mark>();
  private facts = new Map<string, BackendFacts>();
  private hasTasks = false;
  private reading: Promise<unknown> | undefined;
  private news: WorkspaceNews[] = [];

  constructor(private readonly deps: WorkspaceNewsDeps) {
    deps.context.events.addUpdateListener(({ sessionId }) => {
      this.mark(sessionId);
      this.count();
    });
  }

  list(): WorkspaceNews[] {
    const ids = getWorkspaces().map(({ id }) => id);
    return this.news.filter(({ workspaceId }) => ids.includes(workspaceId));
  }

  /** Looks at every chat anew, and at what is on the backend. Never rejects. */
  async refresh(): Promise<void> {
    this.hasTasks = getFeatureCapabilityEnabled('tasks.home');
    const reading = Promise.all(
      getWorkspaces().map(async ({ id }) => [id, await this.readFacts(id)] as const),
    );
    this.reading = reading;
    const facts = new Map(await reading);
    // A later reading knows better.
    if (this.reading !== reading) return;
    this.facts = facts;
    for (const id of new Set([...this.marks.keys(), ...this.deps.context.sessions.keys()])) this.mark(id);
    this.count();
  }

  /** What cannot be read stays as it was known. */
  private async readFacts(workspaceId: string): Promise<BackendFacts> {
    const { context, listOpenTasks, listFailedFollowUps } = this.deps;
    const known = this.facts.get(workspaceId) ?? NO_FACTS;
    const [drafters = known.drafters, failedFollowUps = known.failedFollowUps] = await Promise.all([
      context.services.actionCardService?.listDrafters(workspaceId).catch(() => undefined),
      this.hasTasks ? listFailedFollowUps(workspaceId).catch(() => undefined) : [],
    ]);
    const canTasksWait =
      failedFollowUps.length > 0 || context.sessions.list(workspaceId).some((one) => this.isInTasks(one));
    const openTasks = canTasksWait ? await listOpenTasks(workspaceId).catch(() => known.openTasks) : [];
    return { drafters, openTasks, failedFollowUps };
  }

  /** While Tasks are off, their chats are among the others. */
  private isInTasks({ todoTaskId }: SessionInstance): boolean {
    return this.hasTasks && todoTaskId !== undefined;
  }

  private mark(sessionId: string): void {
    const session = this.deps.context.sessions.get(sessionId);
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
    const { id, workspace, isArchived, hidden, hasUnread, todoTaskId = '', triggeredBy, entries } = session;
    const { drafters, openTasks, failedFollowUps } = this.facts.get(workspace.id) ?? NO_FACTS;
    const signIns = this.deps.context.authRequests.listSessionAuthRequestViews(session);
    const isWaiting = isWaitingForUser(session.pendingUserActionRequests, signIns);
    const hasOpenDraft = drafters.includes(id);
    if (this.isInTasks(session)) {
      const task = openTasks.find((one) => one.id === todoTaskId) ?? { id: todoTaskId, status: 'done' };
      const lastMessageRole = deriveLastMessageRole(entries) ?? session.lastMessageRole;
      const chat = { ...session, lastMessageRole, isWaitingForUser: isWaiting };
      if (isTaskWaiting({ task, chat, hasOpenDraft, failedFollowUps })) return 'waiting';
      if (hidden) return undefined;
    }
    if (isArchived) return undefined;
    if (isWaiting || hasOpenDraft) return 'waiting';
    return hasUnread && (!hidden || todoTaskId || triggeredBy) ? 'unread' : undefined;
  }

  /** What no chat is there to be marked for: the heartbeat shows the drafts whose chat is gone, and a task may have none. */
  private marksWithoutChat(): Mark[] {
    const { sessions } = this.deps.context;
    return [...this.facts].flatMap(([workspaceId, { drafters, openTasks, failedFollowUps }]) => {
      const tasks = openTasks.filter(
        (task) =>
          !sessions.has(task.sessionId ?? '') &&
          isTaskWaiting({ task, hasOpenDraft: false, failedFollowUps }),
      );
      const rows = tasks.map(({ id }) => id);
      if (drafters.some((id) => !id || !sessions.has(id))) rows.push('heartbeat');
      return rows.map((row) => ({ workspaceId, row, kind: 'waiting' as const }));
    });
  }

  private count(): void {
    const marks = Map.groupBy(
      [...this.marks.values(), ...this.marksWithoutChat()],
      ({ workspaceId }) => workspaceId,
    );
    const news = [...marks].map(([workspaceId, own]) => {
      const rowsOf = (kind: Mark['kind']) =>
        new Set(own.filter((mark) => mark.kind === kind).map(({ row }) => row));
      const waiting = rowsOf('waiting');
      const unread = [...rowsOf('unread')].filter((row) => !waiting.has(row));
      return { workspaceId, waiting: waiting.size, unread: unread.length };
    });
    if (JSON.stringify(news) === JSON.stringify(this.news)) return;
    this.news = news;
    this.deps.onChanged();
  }
}
