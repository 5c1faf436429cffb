import type { Workspace } from '@ostral/core/config/stored-config';
import { chatOfDraft } from '@ostral/core/sessions/answer-draft';
import { getAllSessionDrafts, setSessionDraft } from '@ostral/shared/config/drafts';
import { isOwnWorkspaceFolder } from '@ostral/shared/config/remove-workspace';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { withdrawShare } from '../sharing/share-session';
import { evictSessionInstance, isInOtherWorkspace } from './delete-session';

/** Drafts that are no chat's, as in the field for a new task, have the workspace's id in theirs. */
function deleteDrafts(workspaceId: string, sessions: readonly SessionInstance[]): void {
  const deleted = new Set(sessions.filter((session) => !isInOtherWorkspace(session)).map(({ id }) => id));
  for (const draftId of getAllSessionDrafts().keys())
    if (deleted.has(chatOfDraft(draftId)) || draftId.split(':').includes(workspaceId))
      setSessionDraft(draftId, '');
}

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
  if (reason === 'workspace_deleted') deleteDrafts(id, sessions);
}
