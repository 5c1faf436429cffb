import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { hasFileChangedSince } from '@ostral/shared/sessions/storage';
import type { SessionInstance } from '../session-instance';

/** Whether somebody has worked on the files of an idle session since its agent last did. */
export async function hasEditedFiles(session: SessionInstance): Promise<boolean> {
  const { workspace, id, lastMessageAt = 0 } = session;
  return (
    session.hasEditedFiles === true ||
    hasFileChangedSince(getSessionPath(workspace.rootPath, id), lastMessageAt)
  );
}
