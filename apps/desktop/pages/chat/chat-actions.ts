import { isEditable } from '@ostral/action-cards-core/status';
import { holdsOpenCard } from '../action-cards/use-session-action-cards';
import { ipcClient } from '../bridge-client/ipc-client';
import { leaveScreen, navigate, useLocation } from '../routes/navigation';
import { useDataStore } from '../stores/data/data-state';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { useSessionStore } from '../stores/session/session-state';
import { sessionStore } from '../stores/session/session-store';
import { appToast } from '../ui/app-toast';

function offerUndo(title: string, description: string, onClick: () => void): void {
  appToast(title, { description, action: { label: 'Undo', onClick } });
}

function undoable(change: 'flag' | 'unflag', undo: typeof change, title: string, description: string) {
  return (sessionId: string): void => {
    sessionStore[change](sessionId);
    offerUndo(title, description, () => sessionStore[undo](sessionId));
  };
}

const subjectOf = ({ length }: readonly string[]) => (length === 1 ? 'Session' : `${length} sessions`);

/** The chats, and with a run all of its automation: they go into the archive together. */
function listArchivedWith(sessionIds: readonly string[]): SessionListMeta[] {
  const { meta } = useSessionStore.getState();
  const automationIds = new Set(sessionIds.map((id) => meta.get(id)?.triggeredBy?.automationId));
  return [...meta.values()].filter(
    ({ id, triggeredBy }) =>
      sessionIds.includes(id) || (triggeredBy?.automationId && automationIds.has(triggeredBy.automationId)),
  );
}

/** No list shows a draft that waits in the archive. */
function archive(...sessionIds: string[]): void {
  const sessions = useSessionStore.getState();
  const archived = listArchivedWith(sessionIds);
  // What is on its way still goes out.
  const drafts = useDataStore.getState().actionCards.filter(({ status }) => isEditable(status));
  const hasDraft = archived.some((session) => holdsOpenCard(session, drafts, sessions));
  const drafter = sessionIds.length === 1 ? 'it has' : 'they have';
  const description = `Moved to archive${hasDraft ? `. What ${drafter} drafted is not sent` : ''}`;
  const { match, origin } = useLocation.getState();
  const open = match?.kind === 'session' && archived.some(({ id }) => id === match.sessionId) && match;
  for (const id of sessionIds) sessionStore.archive(id);
  offerUndo(`${subjectOf(sessionIds)} archived`, description, () => {
    for (const id of sessionIds) sessionStore.unarchive(id);
    // The list has gone on to the next chat, whose agent would get what the user types now.
    if (open && useSessionStore.getState().meta.has(open.sessionId)) navigate(open, origin);
  });
}

function unarchive(...sessionIds: string[]): void {
  for (const id of sessionIds) sessionStore.unarchive(id);
  offerUndo(`${subjectOf(sessionIds)} restored`, 'Moved from archive', () => {
    for (const id of sessionIds) sessionStore.archive(id);
  });
}

/** An open chat is closed: it would pass for read as soon as the user comes back to the window. */
function markUnread(...sessionIds: string[]): void {
  for (const sessionId of sessionIds) {
    sessionStore.markUnread(sessionId);
    leaveScreen({ kind: 'session', sessionId }, { kind: 'sessions' });
  }
}

/** A chat has one label, so that of several may take the place of others, which the menu does not show. */
function setLabel(label: string | null, ...sessionIds: string[]): void {
  const { meta } = useSessionStore.getState();
  const before = sessionIds.map((id) => [id, meta.get(id)?.label ?? null] as const);
  for (const id of sessionIds) sessionStore.updateLabel(id, label);
  if (sessionIds.length === 1) return;
  offerUndo('Label changed', `For ${sessionIds.length} sessions`, () => {
    for (const [id, own] of before) sessionStore.updateLabel(id, own);
  });
}

/** Answers which are gone. A chat that is on the screen gives way to the list's own page. */
async function deleteSession(...sessionIds: string[]): Promise<string[]> {
  const { meta } = useSessionStore.getState();
  const areMany = sessionIds.length > 1;
  const names = sessionIds.map((id) => meta.get(id)?.name || 'Untitled');
  if (areMany && !(await ipcClient.showDeleteSessionConfirmation(...names))) return [];
  const deleted: string[] = [];
  for (const id of sessionIds) if (await sessionStore.delete(id, areMany)) deleted.push(id);
  if (deleted.length === 0) return [];
  const { match } = useLocation.getState();
  if (match?.kind === 'session' && deleted.includes(match.sessionId)) navigate({ kind: 'sessions' });
  appToast(`${subjectOf(deleted)} deleted`);
  return deleted;
}

/** The changes to a session that are confirmed by a toast, most with Undo. For all others, call the session store. */
export const chatActions = {
  onDeleteSession: deleteSession,
  onFlagSession: undoable('flag', 'unflag', 'Session flagged', 'Added to your flagged items'),
  onUnflagSession: undoable('unflag', 'flag', 'Flag removed', 'Removed from flagged items'),
  onArchiveSession: archive,
  onUnarchiveSession: unarchive,
  onLabelSession: setLabel,
  onMarkUnread: markUnread,
};
