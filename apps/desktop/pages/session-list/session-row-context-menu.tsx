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
  onRename: () => void;
  onArchive: () => void;
  onCreateLabel: () => void;
}

async function deleteSession(id: string): Promise<void> {
  if (await chatActions.onDeleteSession(id)) multiSelection.removeFromSelection([id]);
}

/** The row of an automation stands for all its runs. */
function markRowRead({ id, workspaceId }: SessionListMeta): void {
  const group = groupAutomationRuns(useSessionStore.getState().meta.values(), workspaceId).find(
    ({ sessions }) => sessions.some((run) => run.id === id),
  );
  const unread = group ? group.sessions.filter(({ hasUnread }) => hasUnread) : [{ id }];
  for (const run of unread) sessionStore.markRead(run.id);
}

export function SessionRowContextMenu({ session, ...actions }: SessionRowContextMenuProps) {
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
        onLabelChange={(label) => sessionStore.updateLabel(id, label ?? null)}
        onUnarchive={() => chatActions.onUnarchiveSession(id)}
        onMarkRead={() => markRowRead(session)}
        onMarkUnread={() => sessionStore.markUnread(id)}
        onDelete={() => void deleteSession(id)}
        {...actions}
      />
    </MenuPrimitivesContext>
  );
}
