import { stat } from 'node:fs/promises';
import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import { starterOf } from '@ostral/core/sessions/session-starter';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { hasFileChangedSince } from '@ostral/shared/sessions/storage';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { isNews } from '../turn/changed-files';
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

/**
 * Of what a turn has handed over, the user may have changed something already, or go on with what lies in the folder of
 * another run. That run is theirs from then on. Of the heartbeat's that is each which hands something over: the user was
 * never told that older runs are deleted with their files.
 */
export async function keepHandedOverFiles(context: SessionContext, session: SessionInstance): Promise<void> {
  const known = listKnownFiles(session);
  for (const path of known.handedOver.keys()) {
    const run = context.sessions
      .list()
      .find((other) => starterOf(other) && pathStartsWith(path, ownFolderOf(other)));
    if (!run || run.hasEditedFiles) continue;
    const changedAt = (await stat(path).catch(() => undefined))?.mtimeMs ?? 0;
    if (run === session && !isHeartbeatSession(run) && !isNews(session, known, path, changedAt)) continue;
    run.hasEditedFiles = true;
    context.persistSession(run);
  }
}
