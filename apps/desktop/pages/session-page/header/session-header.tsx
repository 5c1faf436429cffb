/*
 * Composes the header of a session's page: title, back link, title menu and a row of action
 * buttons. The session's task, if there is one, supplies the title, adds the schedule and project
 * controls, and turns a rename into a rename of the task. The rename and label dialogs come out of
 * hooks as elements and are drawn beside the page header, while the menu inside it only opens
 * them.
 */
import type { ReactNode } from 'react';
import { ActiveReplyWatchersButton } from '../../action-cards/watchers/active-reply-watchers-button';
import { SessionRunHistory } from '../../automations/runs/session-run-history';
import { chatActions } from '../../chat/chat-actions';
import type { SessionMenuProps } from '../../chat/menus/session-menu';
import { SessionMenuWithCommands } from '../../chat/menus/session-menu-with-commands';
import { SessionShareMenu } from '../../chat/menus/session-share-menu';
import { useCreateLabelDialog } from '../../chat/menus/use-create-label-dialog';
import { SessionHelpMenu } from '../../help/session-help-menu';
import { useLabels } from '../../stores/data/data-hooks';
import { getSessionDisplayTitle } from '../../stores/session/session-display-title';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { sessionStore } from '../../stores/session/session-store';
import { taskDisplayTitle } from '../../tasks/model/task-text';
import { PageHeader } from '../../ui/page-header';
import { SessionTaskControls } from '../task/session-task-controls';
import { useSessionTask } from '../task/use-session-task';
import { SessionBackLink } from './session-back-link';
import { useSessionRename } from './use-session-rename';

interface SessionHeaderProps {
  session: SessionListMeta;
  /**
   * Drawn last in the action row. A caller may pass `condition && button`, since false draws
   * nothing.
   */
  filesToggle?: ReactNode;
  /** Only a task's thread has one. */
  statusButton?: ReactNode;
  backShortcut?: string | null;
  /**
   * Spread after the menu's own handlers, so a key that is present wins even when its value is
   * undefined. Passing `onLabelChange: undefined` therefore removes the handler, while leaving the
   * key out keeps the default.
   */
  menuOverrides?: Pick<SessionMenuProps, 'onLabelChange' | 'onArchive' | 'onUnarchive' | 'onViewAsRawChat'>;
}

export function SessionHeader({
  session,
  filesToggle,
  statusButton,
  backShortcut,
  menuOverrides,
}: SessionHeaderProps) {
  const { id, workspaceId, isAsyncOperationOngoing: isBusy } = session;
  const task = useSessionTask(id);
  // This one string is also the starting text of the rename dialog and is handed to the label
  // dialog, so both agree with the title on screen.
  const displayTitle = task ? taskDisplayTitle(task) : getSessionDisplayTitle(session);
  const { labels } = useLabels();
  const { handleRename, renameDialog } = useSessionRename({ sessionId: id, displayTitle, taskId: task?.id });
  const { openCreateLabelDialog, createLabelDialog } = useCreateLabelDialog({
    workspaceId,
    onLabelChange: sessionStore.updateLabel,
  });
  // The menu treats a session as having messages when its count is above zero or a last final
  // message is known, so a count of 0 with such an id still qualifies.
  return (
    <>
      <PageHeader
        title={displayTitle}
        isRegeneratingTitle={isBusy}
        leading={<SessionBackLink shortcut={backShortcut} />}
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
            onMarkUnread={() => chatActions.onMarkUnread(id)}
            onDelete={() => void chatActions.onDeleteSession(id)}
            {...menuOverrides}
          />
        }
        actions={
          <>
            {statusButton}
            {task && <SessionTaskControls task={task} />}
            <ActiveReplyWatchersButton workspaceId={workspaceId} sessionId={id} />
            <SessionHelpMenu sessionId={id} isLoading={isBusy} />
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
