import { isAgentActive } from '@ostral/core/transcript/agent-state';
import { holdsOpenCard } from '../action-cards/use-session-action-cards';
import { navigate, useLocation } from '../routes/navigation';
import { useDataStore } from '../stores/data/data-state';
import { useSessionStore } from '../stores/session/session-state';
import { sessionStore } from '../stores/session/session-store';
import { appToast } from '../ui/app-toast';

type Change = 'flag' | 'unflag' | 'archive' | 'unarchive';

function offerUndo(title: string, description: string, onClick: () => void): void {
  appToast(title, { description, action: { label: 'Undo', onClick } });
}

function undoable(change: Change, undo: Change, title: string, description: string) {
  return (sessionId: string): void => {
    sessionStore[change](sessionId);
    offerUndo(title, description, () => sessionStore[undo](sessionId));
  };
}

/** The chat, and with a run all of its automation: they go into the archive together, and pass for read there. */
function listUnread(sessionId: string): string[] {
  const { meta } = useSessionStore.getState();
  const automationId = meta.get(sessionId)?.triggeredBy?.automationId;
  return [...meta.values()].flatMap(({ id, hasUnread, triggeredBy }) =>
    hasUnread && (id === sessionId || (automationId && triggeredBy?.automationId === automationId)) ? id : [],
  );
}

/** Undo brings back the chat, but not what its agent was at. What waits in the archive, no list shows any more. */
function archive(sessionId: string): void {
  const sessions = useSessionStore.getState();
  const session = sessions.meta.get(sessionId);
  const { actionCards, awaitedReplies } = useDataStore.getState();
  const description = [
    'Moved to archive',
    isAgentActive(session?.sessionState ?? 'idle') && 'Its agent has stopped',
    holdsOpenCard(session, actionCards, sessions) && 'What it has drafted is not sent',
    awaitedReplies.some((reply) => reply.sessionId === sessionId) && 'It no longer looks for a reply',
  ]
    .filter(Boolean)
    .join('. ');
  const unread = listUnread(sessionId);
  sessionStore.archive(sessionId);
  offerUndo('Session archived', description, () => {
    sessionStore.unarchive(sessionId);
    for (const id of unread) sessionStore.markUnread(id);
  });
}

/** Answers whether it is gone. A chat that is on the screen gives way to the list's own page. */
async function deleteSession(sessionId: string): Promise<boolean> {
  if (!(await sessionStore.delete(sessionId))) return false;
  const { match } = useLocation.getState();
  if (match?.kind === 'session' && match.sessionId === sessionId) navigate({ kind: 'sessions' });
  appToast('Session deleted');
  return true;
}

/** The changes to a session that are confirmed by a toast, most with Undo. For all others, call the session store. */
export const chatActions = {
  onDeleteSession: deleteSession,
  onFlagSession: undoable('flag', 'unflag', 'Session flagged', 'Added to your flagged items'),
  onUnflagSession: undoable('unflag', 'flag', 'Flag removed', 'Removed from flagged items'),
  onArchiveSession: archive,
  onUnarchiveSession: undoable('unarchive', 'archive', 'Session restored', 'Moved from archive'),
};
