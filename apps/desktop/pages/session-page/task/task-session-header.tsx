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

/** The header of a session that was opened from the task list. One without a task, as of an automation, is done once archived. */
export function TaskSessionHeader({ session }: { session: SessionListMeta }) {
  const { id, isArchived = false } = session;
  const task = useSessionTask(id);
  const isDone = task ? isFinishedTask(task) : isArchived;
  const isWaitingForTask = !useResource('tasks').loaded && !isDone && !task;
  const [hasCardToReview = false] = useWhichHoldOpenCards([session]);
  const kind = sessionStatusKind(session, { isArchived: isDone, hasCardToReview });
  const isClickable = kind !== 'running' && !isWaitingForTask;
  const restoreLabel = task ? 'Restore task' : 'Restore session';
  const actionLabel = isDone ? restoreLabel : 'Mark done';
  const { getHotkeyDisplay } = useActionRegistry();

  function markDone(): void {
    if (task) void taskActions.complete(task.id);
    else chatActions.onArchiveSession(id);
  }

  function restore(): void {
    if (task) void taskActions.restore(task.id);
    else chatActions.onUnarchiveSession(id);
  }

  /** An open task would have its chat where nobody looks. */
  async function archive(): Promise<void> {
    if (isWaitingForTask) return;
    if (!task || isDone || (await taskActions.complete(task.id))) chatActions.onArchiveSession(id);
  }

  const toggleDone = isDone ? restore : markDone;
  useRegisterAction('nav.goBack', goHome);
  useRegisterAction('nav.goBackAlt', goHome);
  useRegisterAction('session.archive', toggleDone, { enabled: () => isClickable });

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
              onClick={isClickable ? toggleDone : undefined}
            />
          </span>
        </WithTooltip>
      }
      menuOverrides={{
        onLabelChange: undefined,
        onArchive: archive,
        onUnarchive: restore,
        onViewAsRawChat: () => navigateToSession(id),
      }}
    />
  );
}
