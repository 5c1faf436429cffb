/*
 * Wraps the common session header for a session that belongs to the task list. The session's state
 * and its task are combined into one indicator, and the indicator, the shortcut and the menu's
 * archive entry all run the same function. That function finishes the task before it archives the
 * session, or unarchives a session that is archived.
 */
import { isFinishedTask } from '@ostral/core/tasks/task';
import { chatActions } from '../../chat/chat-actions';
import { SessionHeader } from '../../chat/header/session-header';
import { useActionRegistry, useRegisterAction } from '../../keyboard/action-registry-provider';
import { navigate, navigateToSession } from '../../routes/navigation';
import { useResource } from '../../stores/data/data-hooks';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { taskActions } from '../actions/task-actions';
import { sessionDisplayState } from '../model/task-display-state';
import { useHasPendingActionCard } from '../model/use-has-pending-action-card';
import { TaskStateIndicator } from '../row/task-state-indicator';
import { useSessionTask } from './use-session-task';

/**
 * Defined outside the component so that both back shortcuts get the same function on every render.
 */
const goHome = () => navigate({ kind: 'home' });

/** The header of a session that was opened from the task list, where archiving it finishes its task. */
export function TaskSessionHeader({ session }: { session: SessionListMeta }) {
  const { id, isArchived } = session;
  const task = useSessionTask(id);
  // Until the tasks have loaded, a missing task may just not have arrived, and archiving now could
  // leave it unfinished. Once they have loaded, it means the session has none.
  const isWaitingForTask = !useResource('tasks').loaded && !isArchived && !task;
  const hasPendingActionCard = useHasPendingActionCard(id);
  // An archived session shows as done whatever its agent state says.
  const state = isArchived ? 'done' : (sessionDisplayState(session, hasPendingActionCard) ?? 'todo');
  const isClickable = state !== 'working' && state !== 'blocked' && !isWaitingForTask;
  const { getHotkeyDisplay } = useActionRegistry();

  async function markDoneOrRestore(): Promise<void> {
    if (isArchived) return chatActions.onUnarchiveSession(id);
    // Checked here as well, because the menu's archive entry calls this without looking at
    // `isClickable`.
    if (isWaitingForTask) return;
    // With no task, or a finished one, the session is archived directly. Otherwise the task must
    // be completed first, and if that fails the session stays where it is.
    if (!task || isFinishedTask(task) || (await taskActions.complete(task.id)))
      chatActions.onArchiveSession(id);
  }

  useRegisterAction('nav.goBack', goHome);
  useRegisterAction('nav.goBackAlt', goHome);
  // Enabled under the same condition as the indicator's button, so the key cannot do what the
  // button refuses.
  useRegisterAction('session.archive', markDoneOrRestore, { enabled: () => isClickable });

  return (
    <SessionHeader
      session={session}
      backShortcut={getHotkeyDisplay('nav.goBack')}
      statusButton={
        <TaskStateIndicator
          state={state}
          actionLabel={isArchived ? 'Restore session' : 'Mark done'}
          shortcut={getHotkeyDisplay('session.archive')}
          onClick={isClickable ? markDoneOrRestore : undefined}
        />
      }
      menuOverrides={{
        onLabelChange: undefined,
        onArchive: markDoneOrRestore,
        onViewAsRawChat: () => navigateToSession(id),
      }}
    />
  );
}
