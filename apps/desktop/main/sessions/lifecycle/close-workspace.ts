import type { Workspace } from '@ostral/core/config/stored-config';
import { isOwnWorkspaceFolder } from '@ostral/shared/config/remove-workspace';
import type { SessionContext } from '../session-context';
import { withdrawShare } from '../sharing/share-session';
import { evictSessionInstance } from './delete-session';

/** Before a workspace is removed: an agent left running in it would work unseen and write its folder back. */
export async function closeWorkspace(context: SessionContext, { id, rootPath }: Workspace): Promise<void> {
  context.configWatchers.get(rootPath)?.stop();
  context.configWatchers.delete(rootPath);
  const sessions = context.sessions.list().filter(({ workspace }) => workspace.id === id);
  // A folder that stays can be added again, and its chats with it.
  const reason = isOwnWorkspaceFolder(rootPath) ? 'workspace_deleted' : 'session_reconciled_missing';
  if (reason === 'workspace_deleted')
    await Promise.all(
      sessions.map(({ id }) =>
        withdrawShare(context, id).catch((error: unknown) => context.log.warn(`Session ${id}:`, error)),
      ),
    );
  await Promise.all(sessions.map((session) => evictSessionInstance(context, session, reason)));
}
