import type { BackgroundWorkResult } from '@ostral/contract/rpc/session';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import { removeBackgroundTaskById } from './background-task-list';

const SESSION_NOT_FOUND = { success: false, error: 'Session not found' };

/** Moves the running tool work, or one call of it, to the background. The engine's receipt then lists it. */
export async function backgroundTasks(
  context: SessionContext,
  sessionId: string,
  toolUseId?: string,
): Promise<BackgroundWorkResult & { backgrounded: boolean }> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return { ...SESSION_NOT_FOUND, backgrounded: false };
  if (!session.agent || !isSessionActive(session)) return { success: true, backgrounded: false };
  try {
    return { success: true, backgrounded: await session.agent.backgroundForegroundTask(toolUseId) };
  } catch (error) {
    context.log.warn(`Failed to background foreground task(s) for session ${session.id}:`, error);
    return { success: false, backgrounded: false, error: toErrorMessage(error) };
  }
}

/** The task stays listed until the engine reports its end. */
export async function stopTask(
  context: SessionContext,
  sessionId: string,
  taskId: string,
): Promise<BackgroundWorkResult> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return SESSION_NOT_FOUND;
  if (!session.agent) return { success: false, error: 'No active agent for session' };
  try {
    if (await session.agent.stopRuntimeTask(taskId)) return { success: true };
    return { success: false, error: 'No active runtime task for session' };
  } catch (error) {
    context.log.warn(`Failed to stop task ${taskId} for session ${session.id}:`, error);
    return { success: false, error: toErrorMessage(error) };
  }
}

/** Success says that the shell is off the list; it may have ended by itself already. */
export async function killShell(
  context: SessionContext,
  sessionId: string,
  shellId: string,
): Promise<BackgroundWorkResult> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return SESSION_NOT_FOUND;
  context.log.info(`Killing shell ${shellId} for session: ${session.id}`);
  if (session.backgroundShellCommands.delete(shellId)) {
    try {
      // Only the engine knows which processes are this shell's. A search by command line would find strangers too.
      await session.agent?.stopRuntimeTask(shellId);
    } catch (error) {
      context.log.error('Error killing shell process:', error);
    }
  } else {
    context.log.warn(`No command stored for shell ${shellId}, cannot kill process`);
  }
  removeBackgroundTaskById(context, session, shellId);
  return { success: true };
}
