/*
 * Sets or clears the label of one session, and clears a deleted label throughout a workspace.
 * Sessions in memory go through `applyLabel`, which also tells the windows and starts the
 * mirroring to the runtime without waiting for it. Those found only on disk are patched there.
 */
import { isValidLabelId } from '@ostral/shared/config/labels';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { listSessions, updateSessionMetadata } from '@ostral/shared/sessions/storage';
import { mirrorSessionRuntimeLabel } from '../../session-runtime/local/metadata-mirror';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { adoptSession } from './adopt-session';
import { saveBasics, trackSessionEvent } from './session-changes';

function applyLabel(context: SessionContext, session: SessionInstance, label: string | undefined): void {
  session.label = label;
  saveBasics(context, session, { label: label ?? null });
  void mirrorSessionRuntimeLabel(session, label);
}

/** A label that the workspace does not define is ignored. */
export function setSessionLabel(context: SessionContext, sessionId: string, label: string | undefined): void {
  const session = context.sessions.resolve(sessionId);
  if (!session || (label && !isValidLabelId(session.workspace.rootPath, label))) return;
  // Tracked while the session still has its old label. Changing A to B reports only B as applied;
  // a removed label is reported only on clearing.
  trackSessionEvent(context, session, 'desktop_session_label_applied', {
    label_applied: label,
    label_removed: label ? undefined : session.label,
  });
  // Adoption goes first, since it clears the label of a heartbeat session and would wipe the new
  // one. Clearing a label adopts nothing.
  if (label) adoptSession(context, session);
  applyLabel(context, session, label);
}

/** Takes a deleted label off the workspace's sessions, and answers how many had it. */
export async function clearDeletedLabel(
  context: SessionContext,
  workspaceNameOrId: string,
  labelId: string,
): Promise<number> {
  const workspace = getWorkspaceByNameOrId(workspaceNameOrId);
  if (!workspace) return 0;
  const held = context.sessions.list(workspace.id).filter(({ label }) => label === labelId);
  for (const session of held) applyLabel(context, session, undefined);

  // Sessions in memory are left out: their queued write may not be on disk yet, and they would be
  // counted twice. With two in memory and three only on disk, the answer is five.
  const stored = listSessions(workspace.rootPath).filter(
    ({ id, label }) => label === labelId && !context.sessions.has(id),
  );
  await Promise.all(
    stored.map(({ id }) => updateSessionMetadata(workspace.rootPath, id, { label: undefined })),
  );
  return held.length + stored.length;
}
