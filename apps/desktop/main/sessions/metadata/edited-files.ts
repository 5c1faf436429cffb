import { starterOf } from '@ostral/core/sessions/session-starter';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { hasFileChangedSince } from '@ostral/shared/sessions/storage';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { listKnownFiles, ownFolderOf } from '../turn/known-files';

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

/** What a turn has handed over is the user's from then on, and so is the run in whose folder it lies. */
export async function keepHandedOverFiles(context: SessionContext, session: SessionInstance): Promise<void> {
  const runs = context.sessions.list().filter((run) => starterOf(run) && !run.hasEditedFiles);
  const paths = [...listKnownFiles(session).handedOver.keys()];
  for (const run of runs) {
    const folder = ownFolderOf(run);
    if (!paths.some((path) => pathStartsWith(path, folder))) continue;
    run.hasEditedFiles = true;
    context.persistSession(run);
  }
}
