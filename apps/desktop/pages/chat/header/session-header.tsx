/*
 * Draws the header of a session's page and connects its menus to the session. Most choices in the
 * title menu go straight to the session store, while archiving goes through the chat actions.
 * Renaming and creating a label each need a dialog first, so their hooks return both a function
 * that opens the dialog and the element to draw. The header keeps no state itself; what it shows
 * comes from the session's metadata and the labels.
 */
import type { ReactNode } from 'react';
import { ActiveReplyWatchersButton } from '../../action-cards/watchers/active-reply-watchers-button';
import { SessionRunHistory } from '../../automations/runs/session-run-history';
import { SessionHelpMenu } from '../../help/session-help-menu';
import { useLabels } from '../../stores/data/data-hooks';
import { getSessionDisplayTitle } from '../../stores/session/session-display-title';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { sessionStore } from '../../stores/session/session-store';
import { PageHeader } from '../../ui/page-header';
import { chatActions } from '../chat-actions';
import { SessionMenuWithCommands } from '../menus/session-menu-with-commands';
import { SessionShareMenu } from '../menus/session-share-menu';
import { useCreateLabelDialog } from '../menus/use-create-label-dialog';
import { SessionBackLink } from './session-back-link';
import { useSessionRename } from './use-session-rename';

export function SessionHeader({
  session,
  filesToggle,
}: {
  session: SessionListMeta;
  /**
   * Drawn last among the actions. The caller decides which button it is, if any.
   */
  filesToggle?: ReactNode;
}) {
  // One flag serves two places: the title shows that it is being regenerated, and the share menu
  // is disabled.
  const { id, workspaceId, isAsyncOperationOngoing: isBusy } = session;
  const displayTitle = getSessionDisplayTitle(session);
  const { labels } = useLabels();
  // The title as displayed is what the dialog starts with, and what the new name is compared to.
  const { handleRename, renameDialog } = useSessionRename({ sessionId: id, displayTitle });
  // The dialog gets the store's method itself, since it is told the session only when it opens.
  // The menu's own `onLabelChange` below binds the id instead.
  const { openCreateLabelDialog, createLabelDialog } = useCreateLabelDialog({
    workspaceId,
    onLabelChange: sessionStore.updateLabel,
  });
  // Both dialogs stand beside the header and not in its menu, whose content goes away once an item
  // is chosen. `hasMessages` also accepts a last final message, so a session with a count of 0 but
  // such an id still counts as having messages.
  return (
    <>
      <PageHeader
        title={displayTitle}
        isRegeneratingTitle={isBusy}
        leading={<SessionBackLink />}
        accessory={session.triggeredBy && <SessionRunHistory session={session} />}
        titleMenu={
          <SessionMenuWithCommands
            sessionId={id}
            isArchived={session.isArchived}
            hasMessages={session.messageCount > 0 || Boolean(session.lastFinalMessageId)}
            hasUnreadMessages={session.hasUnread}
            labels={labels}
            currentLabel={session.label}
            onLabelChange={(labelId) => sessionStore.updateLabel(id, labelId)}
            onCreateLabel={() => openCreateLabelDialog(id, displayTitle)}
            onRename={handleRename}
            onArchive={() => chatActions.onArchiveSession(id)}
            onUnarchive={() => chatActions.onUnarchiveSession(id)}
            onMarkRead={() => sessionStore.markRead(id)}
            onMarkUnread={() => sessionStore.markUnread(id)}
            onDelete={() => sessionStore.delete(id)}
          />
        }
        actions={
          <>
            <ActiveReplyWatchersButton workspaceId={workspaceId} sessionId={id} />
            <SessionHelpMenu sessionId={session.id} />
            <SessionShareMenu sessionId={id} sharedUrl={session.sharedUrl} isLoading={isBusy} />
            {filesToggle}
          </>
        }
      />
      {renameDialog}
      {createLabelDialog}
    </>
  );
}
