/*
 * Builds the context menu of a session row and decides which sessions its commands reach. The ids
 * chosen with the clicked row are resolved to session records, and both the flags that shape the
 * menu and the callbacks behind its entries are computed from that one list. More than one session
 * gets the plain menu, which has no rename; a single one gets the menu with commands.
 */
import { groupAutomationRuns } from '../automations/runs/run-groups';
import { chatActions } from '../chat/chat-actions';
import { SessionMenu } from '../chat/menus/session-menu';
import { SessionMenuWithCommands } from '../chat/menus/session-menu-with-commands';
import { useLabels } from '../stores/data/data-hooks';
import { useSessionMetaMap } from '../stores/session/session-hooks';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { useSessionStore } from '../stores/session/session-state';
import { sessionStore } from '../stores/session/session-store';
import { CONTEXT_MENU_PRIMITIVES, MenuPrimitivesContext } from '../ui/menu-primitives';
import { idsChosenWith } from './multi-selection';
import { multiSelection, useMultiSelection } from './multi-selection-store';

interface SessionRowContextMenuProps {
  session: SessionListMeta;
  onRename: () => void;
  onArchive: (...sessionIds: string[]) => void;
  onCreateLabel: () => void;
}

/**
 * Deselects the ids that the delete call resolves to, not the ids asked for, so a session it
 * doesn't report back stays selected.
 */
async function deleteSessions(ids: readonly string[]): Promise<void> {
  multiSelection.removeFromSelection(await chatActions.onDeleteSession(...ids));
}

/** The row of an automation stands for all its runs. */
function markRowRead({ id, workspaceId }: SessionListMeta): void {
  const group = groupAutomationRuns(useSessionStore.getState().meta.values(), workspaceId).find(
    ({ sessions }) => sessions.some((run) => run.id === id),
  );
  // Outside a group the session is marked read whatever its own flag says. In a group of three
  // runs with two unread, `markRead` is called twice.
  const unread = group ? group.sessions.filter(({ hasUnread }) => hasUnread) : [{ id }];
  for (const run of unread) sessionStore.markRead(run.id);
}

function hasMessages({ messageCount, lastFinalMessageId }: SessionListMeta): boolean {
  return messageCount > 0 || Boolean(lastFinalMessageId);
}

/** The menu of a selected row is about all selected rows. */
export function SessionRowContextMenu({
  session,
  onRename,
  onArchive,
  onCreateLabel,
}: SessionRowContextMenuProps) {
  const { labels } = useLabels();
  const metaMap = useSessionMetaMap();
  // An id without a record becomes an empty array, which `flatMap` drops, so the flags below never
  // meet undefined.
  const chosen = idsChosenWith(session.id, useMultiSelection()).flatMap(
    (id) => (id === session.id ? session : metaMap.get(id)) ?? [],
  );
  const ids = chosen.map(({ id }) => id);
  const actions = {
    isArchived: chosen.every(({ isArchived }) => isArchived),
    hasMessages: chosen.some(hasMessages),
    hasUnreadMessages: chosen.some(({ hasUnread }) => hasUnread),
    labels,
    currentLabel: chosen.every(({ label }) => label === session.label) ? session.label : null,
    onLabelChange: (label: string | null) => chatActions.onLabelSession(label, ...ids),
    onCreateLabel,
    // With one archived and two open sessions chosen, `isArchived` is false and just the two open
    // ids are passed on.
    onArchive: () => onArchive(...chosen.flatMap(({ id, isArchived }) => (isArchived ? [] : id))),
    onUnarchive: () => chatActions.onUnarchiveSession(...ids),
    onMarkRead: () => chosen.forEach(markRowRead),
    onMarkUnread: () => chatActions.onMarkUnread(...chosen.filter(hasMessages).map(({ id }) => id)),
    onDelete: () => void deleteSessions(ids),
  };
  return (
    <MenuPrimitivesContext value={CONTEXT_MENU_PRIMITIVES}>
      {ids.length > 1 ? (
        <SessionMenu {...actions} />
      ) : (
        <SessionMenuWithCommands sessionId={session.id} {...actions} onRename={onRename} />
      )}
    </MenuPrimitivesContext>
  );
}
