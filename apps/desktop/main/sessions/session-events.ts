import { markdownPreview } from '@ostral/core/markdown/markdown-preview';
import type { SessionEvent, SessionUpdatePatch } from '@ostral/core/sessions/session-event';
import type { SessionTrigger } from '@ostral/core/sessions/session-fields';
import type { SessionListItem, SessionSnapshot } from '@ostral/core/sessions/session-list-item';
import type { AuthElicitationView } from '@ostral/core/sessions/session-runtime-projection';
import type { WorkflowCard } from '@ostral/core/tools/workflow-cards';
import { describeEntriesChange } from '@ostral/core/transcript/entries-change';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { Logger } from '@ostral/shared/logging/logger';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import type { SessionInstance } from './session-instance';
import { buildSessionListItemProjection, buildSessionSnapshotProjection } from './session-projections';

/** The user sent a message, as opposed to the application sending one. */
export interface SessionActivity {
  kind: 'user_replied';
  sessionId: string;
  workspaceId: string;
  label: string | null;
}

/** How a turn ended; emitted once for each turn, after the turn's end was handled. */
export interface SessionTerminalOutcome {
  sessionId: string;
  workspaceId: string;
  label: string | null;
  triggeredBy?: SessionTrigger;
  reason: 'complete' | 'error' | 'interrupted';
  producedFinalAssistant: boolean;
  interruptedBy?: 'user_stop' | 'silent_stop' | 'runtime';
  errorCode?: string;
  errorTitle?: string;
  errorMessage?: string;
  errorOriginalError?: string;
  errorDetails?: string[];
}

/** A session wants the user, who may be elsewhere. */
export interface UserNotice {
  session: Pick<SessionInstance, 'id' | 'name' | 'workspace' | 'triggeredBy' | 'todoTaskId' | 'entries'>;
  text: string;
}

const NOTICE_MAX_LENGTH = 100;

/** The live pages that show a workspace. */
export interface SessionEventWindows {
  getSessionEventTargets(workspaceId: string): readonly ((event: SessionEvent) => void)[];
}

interface SessionEventsDeps {
  getPendingAuthRequests(session: SessionInstance): readonly AuthElicitationView[];
  log: Pick<Logger, 'warn'>;
}

type Listener<T> = (record: T) => void;

/**
 * Tells the pages and the main process's services what happens in sessions. Nothing is buffered: a page that
 * missed events fetches the list or a snapshot, which are built from the same session.
 */
export class SessionEvents {
  private windowManager: SessionEventWindows | null = null;
  private readonly activityListeners = new Set<Listener<SessionActivity>>();
  private readonly userNoticeListeners = new Set<Listener<UserNotice>>();
  private readonly updateListeners = new Set<Listener<SessionEvent>>();
  private readonly terminalOutcomeListeners = new Set<Listener<SessionTerminalOutcome>>();

  constructor(private readonly deps: SessionEventsDeps) {}

  setWindowManager(windowManager: SessionEventWindows): void {
    this.windowManager = windowManager;
  }

  /** Synchronous, so pages see a session's events in the order of the calls. Never throws. */
  sendEvent(event: SessionEvent, workspaceId: string): void {
    if (event.type === 'ostral_update')
      this.notify(this.updateListeners, event, 'Session update listener threw');
    if (!this.windowManager) {
      this.deps.log.warn('Cannot send event - no window manager');
      return;
    }
    const targets = workspaceId ? this.windowManager.getSessionEventTargets(workspaceId) : [];
    if (targets.length === 0)
      this.deps.log.warn(`Cannot send ${event.type} event - no windows for workspace ${workspaceId}`);
    for (const push of targets) {
      try {
        push(event);
      } catch {
        // The window is closing, and the others still need the event.
      }
    }
  }

  sendUpdate(session: SessionInstance, patch: SessionUpdatePatch): void {
    this.sendEvent({ type: 'ostral_update', sessionId: session.id, patch }, session.workspace.id);
  }

  buildSessionListItem(session: SessionInstance): SessionListItem {
    return buildSessionListItemProjection(session, this.buildSessionProjectionInput(session));
  }

  buildSessionSnapshot(session: SessionInstance): SessionSnapshot {
    return buildSessionSnapshotProjection(session, {
      ...this.buildSessionProjectionInput(session),
      sessionFolderPath: getSessionPath(session.workspace.rootPath, session.id),
    });
  }

  /** Only what differs from `shown` is sent: a long transcript would hold up the page and all that follows. */
  emitSessionReplacement(session: SessionInstance, shown: readonly SessionEntry[] = session.entries): void {
    const { entries, ...snapshot } = this.buildSessionSnapshot(session);
    this.sendUpdate(session, {
      kind: 'session_replaced',
      session: snapshot,
      entries: describeEntriesChange(shown, entries),
    });
  }

  presentWorkflowCards(session: SessionInstance, cards: WorkflowCard[]): void {
    session.pendingWorkflowPicker = [...cards];
    this.sendUpdate(session, { kind: 'pending_workflow_picker', cards });
  }

  clearWorkflowPicker(session: SessionInstance): void {
    session.pendingWorkflowPicker = undefined;
    this.sendUpdate(session, { kind: 'pending_workflow_picker', cards: null });
  }

  /** Hears of all that the windows are told, but for the transcripts. */
  addUpdateListener(listener: Listener<SessionEvent>): () => void {
    this.updateListeners.add(listener);
    return () => this.updateListeners.delete(listener);
  }

  addSessionActivityListener(listener: Listener<SessionActivity>): () => void {
    this.activityListeners.add(listener);
    return () => this.activityListeners.delete(listener);
  }

  addSessionTerminalOutcomeListener(listener: Listener<SessionTerminalOutcome>): () => void {
    this.terminalOutcomeListeners.add(listener);
    return () => this.terminalOutcomeListeners.delete(listener);
  }

  addUserNoticeListener(listener: Listener<UserNotice>): () => void {
    this.userNoticeListeners.add(listener);
    return () => this.userNoticeListeners.delete(listener);
  }

  /** Call it for whatever begins to wait for the user. The text may be Markdown, and is cut short. */
  notifyUser(session: SessionInstance, text: string): void {
    const notice = { session, text: markdownPreview(text).slice(0, NOTICE_MAX_LENGTH) };
    this.notify(this.userNoticeListeners, notice, 'User notice listener threw');
  }

  emitSessionActivity(activity: SessionActivity): void {
    this.notify(this.activityListeners, activity, 'Session activity listener threw');
  }

  emitSessionTerminalOutcome(outcome: SessionTerminalOutcome): void {
    this.notify(this.terminalOutcomeListeners, outcome, 'Session terminal outcome listener threw');
  }

  private buildSessionProjectionInput(session: SessionInstance) {
    return { pendingAuthRequests: this.deps.getPendingAuthRequests(session) };
  }

  private notify<T>(listeners: ReadonlySet<Listener<T>>, record: T, warning: string): void {
    for (const listener of [...listeners]) {
      try {
        listener(record);
      } catch (error) {
        this.deps.log.warn(warning, error);
      }
    }
  }
}
