/*
 * Adapts the common session header to a session opened from the task list by adding a status
 * button, keyboard actions and menu handlers of its own. The button, the archive shortcut and the
 * menu's archive and unarchive entries all run markDoneOrRestore, so they treat the task alike.
 */
import { isFinishedTask } from '@ostral/core/tasks/task';
import { useWhichHoldOpenCards } from '../../action-cards/use-session-action-cards';
import { chatActions } from '../../chat/chat-actions';
import { SessionStatusIcon, sessionStatusKind } from '../../heartbeat/brief/session-status-icon';
import { useActionRegistry, useRegisterAction } from '../../keyboard/action-registry-provider';
import { navigate, navigateToSession } from '../../routes/navigation';
import { useResource } from '../../stores/data/data-hooks';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { taskActions } from '../../tasks/actions/task-actions';
import { WithTooltip } from '../../ui/tooltip';
import { SessionHeader } from '../header/session-header';
import { useSessionTask } from './use-session-task';

const goHome = () => navigate({ kind: 'home' });

/** The header of a session that was opened from the task list, where archiving it finishes its task. */
export function TaskSessionHeader({ session }: { session: SessionListMeta }) {
  const { id, isArchived = false } = session;
  const task = useSessionTask(id);
  // Before the task list has loaded, a missing task may only be late. Marking done at that point
  // would archive the session and leave its task open.
  const isWaitingForTask = !useResource('tasks').loaded && !isArchived && !task;
  // The hook takes a list of sessions, so a list of one is passed and its first answer read, with
  // false when there is none.
  const [hasCardToReview = false] = useWhichHoldOpenCards([session]);
  const kind = sessionStatusKind(session, { isArchived, hasCardToReview });
  const isClickable = kind !== 'running' && kind !== 'blocked' && !isWaitingForTask;
  const actionLabel = isArchived ? 'Restore session' : 'Mark done';
  const { getHotkeyDisplay } = useActionRegistry();

  async function markDoneOrRestore(): Promise<void> {
    if (isArchived) {
      if (task) await taskActions.restore(task.id);
      else chatActions.onUnarchiveSession(id);
      return;
    }
    // The button and the shortcut are already off in this state, but the menu calls this function
    // directly and relies on this check.
    if (isWaitingForTask) return;
    // Evaluated left to right: without a task, or with a finished one, the session is archived at
    // once. Otherwise the task must be completed first, and a falsy result leaves the session
    // unarchived.
    if (!task || isFinishedTask(task) || (await taskActions.complete(task.id)))
      chatActions.onArchiveSession(id);
  }

  useRegisterAction('nav.goBack', goHome);
  useRegisterAction('nav.goBackAlt', goHome);
  useRegisterAction('session.archive', markDoneOrRestore, { enabled: () => isClickable });

  return (
    <SessionHeader
      session={session}
      backShortcut={getHotkeyDisplay('nav.goBack')}
      statusButton={
        <WithTooltip content={actionLabel} shortcut={getHotkeyDisplay('session.archive')}>
          <span className="flex">
            <SessionStatusIcon
              kind={kind}
              actionLabel={actionLabel}
              onClick={isClickable ? markDoneOrRestore : undefined}
            />
          </span>
        </WithTooltip>
      }
      menuOverrides={{
        onLabelChange: undefined,
        onArchive: markDoneOrRestore,
        onUnarchive: markDoneOrRestore,
        onViewAsRawChat: () => navigateToSession(id),
      }}
    />
  );
}
