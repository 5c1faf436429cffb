import { starterOf } from '@ostral/core/sessions/session-starter';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { hasFileChangedSince } from '@ostral/shared/sessions/storage';
import { isSessionActive } from '../session-activity';
import type { SessionInstance } from '../session-instance';

/** Whether somebody has worked on the session's files since its agent last did. */
export async function hasEditedFiles(session: SessionInstance): Promise<boolean> {
  const { workspace, id, lastMessageAt = 0 } = session;
  if (session.hasEditedFiles) return true;
  return (
    !isSessionActive(session) && hasFileChangedSince(getSessionPath(workspace.rootPath, id), lastMessageAt)
  );
}

/** Call it before the agent of an unattended run goes on: its next answer would make the user's changes look like its own. */
export async function rememberEditedFiles(session: SessionInstance): Promise<void> {
  if (starterOf(session) && (await hasEditedFiles(session))) session.hasEditedFiles = true;
}
