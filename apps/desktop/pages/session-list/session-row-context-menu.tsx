import { groupAutomationRuns } from '../automations/runs/run-groups';
import { chatActions } from '../chat/chat-actions';
import { SessionMenuWithCommands } from '../chat/menus/session-menu-with-commands';
import { useLabels } from '../stores/data/data-hooks';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { useSessionStore } from '../stores/session/session-state';
import { sessionStore } from '../stores/session/session-store';
import { CONTEXT_MENU_PRIMITIVES, MenuPrimitivesContext } from '../ui/menu-primitives';
import { multiSelection } from './multi-selection-store';

interface SessionRowContextMenuProps {
  session: SessionListMeta;
  /** The session, or all that are selected with it. */
  getSelected: () => string[];
  onRename: () => void;
  onArchive: (...sessionIds: string[]) => void;
  onCreateLabel: () => void;
}

async function deleteSessions(ids: string[]): Promise<void> {
  multiSelection.removeFromSelection(await chatActions.onDeleteSession(...ids));
}

/** The row of an automation stands for all its runs. */
function markRowRead(id: string): void {
  const { meta } = useSessionStore.getState();
  const workspaceId = meta.get(id)?.workspaceId ?? null;
  const group = groupAutomationRuns(meta.values(), workspaceId).find(({ sessions }) =>
    sessions.some((run) => run.id === id),
  );
  const unread = group ? group.sessions.filter(({ hasUnread }) => hasUnread) : [{ id }];
  for (const run of unread) sessionStore.markRead(run.id);
}

export function SessionRowContextMenu({
  session,
  getSelected,
  onArchive,
  ...actions
}: SessionRowContextMenuProps) {
  const { id } = session;
  const { labels } = useLabels();
  return (
    <MenuPrimitivesContext value={CONTEXT_MENU_PRIMITIVES}>
      <SessionMenuWithCommands
        sessionId={id}
        isArchived={session.isArchived}
        hasMessages={session.messageCount > 0 || Boolean(session.lastFinalMessageId)}
        hasUnreadMessages={session.hasUnread === true}
        labels={labels}
        currentLabel={session.label}
        onLabelChange={(label) => {
          for (const each of getSelected()) sessionStore.updateLabel(each, label ?? null);
        }}
        onArchive={() => onArchive(...getSelected())}
        onUnarchive={() => chatActions.onUnarchiveSession(...getSelected())}
        onMarkRead={() => getSelected().forEach(markRowRead)}
        onMarkUnread={() => getSelected().forEach(sessionStore.markUnread)}
        onDelete={() => void deleteSessions(getSelected())}
        {...actions}
      />
    </MenuPrimitivesContext>
  );
}
