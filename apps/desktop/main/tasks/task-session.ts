/*
 * Creates the session through the session manager, giving it whatever choices can be drawn from
 * the session the task had before, and then announces that the list of sessions changed.
 */
import type { NewSessionCommand } from '@ostral/core/tasks/prepared-delivery';
import type { TodoTask } from '@ostral/core/tasks/task';
import { findChoices } from './task-choices';
import type { TaskDeps } from './task-deps';

/** Every session that works on a task begins here, whoever starts it. Answers its id. */
export async function createTaskSession(
  { sessionManager, broadcastInvalidation }: Omit<TaskDeps, 'taskApi'>,
  task: Pick<TodoTask, 'id' | 'sessionId'>,
  { workspaceId, name, hidden, projectId, todoTaskId }: NewSessionCommand,
): Promise<string> {
  const earlier = task.sessionId ? sessionManager.context.sessions.resolve(task.sessionId) : null;
  // The choices are spread first, so the command's own fields win over choices of the same name,
  // even when projectId is undefined.
  const { id } = await sessionManager.createSession(workspaceId, {
    ...findChoices(task.id, earlier),
    name,
    hidden,
    projectId: projectId ?? undefined,
    todoTaskId,
  });
  // Reached only once the session exists; a rejected creation announces nothing.
  broadcastInvalidation('sessions');
  return id;
}
