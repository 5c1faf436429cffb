import type { SessionFieldsPatch } from '@ostral/core/sessions/session-fields';
import type { SessionMetadataPatch } from '@ostral/shared/sessions/metadata-patch';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

/** The pages show the runs of an automation as one entry, so they are flagged and archived together. */
export function getAutomationSessionMutationTargets(
  { sessions }: SessionContext,
  sessionId: string,
): SessionInstance[] {
  const session = sessions.resolve(sessionId);
  if (!session) return [];
  const automationId = session.triggeredBy?.automationId;
  if (!automationId) return [session];
  return sessions.list(session.workspace.id).filter((run) => run.triggeredBy?.automationId === automationId);
}

/** Queues the session's write and tells the windows. */
export function saveBasics(
  context: SessionContext,
  session: SessionInstance,
  patch: SessionFieldsPatch,
): void {
  context.persistSession(session);
  context.events.sendUpdate(session, { kind: 'metadata_basics', patch });
}

/** Tells the windows only once the session is on disk. */
export async function flushFlags(
  context: SessionContext,
  session: SessionInstance,
  patch: SessionFieldsPatch,
): Promise<void> {
  context.persistSession(session);
  await context.flushSession(session.id);
  context.events.sendUpdate(session, { kind: 'metadata_flags', patch });
}

/** Writes the named fields at once, without rebuilding the rest of the sidecar. */
export async function patchSidecar(
  { store }: SessionContext,
  session: SessionInstance,
  updates: SessionMetadataPatch,
): Promise<void> {
  await store.persistSessionMetadataPatch({
    workspaceRootPath: session.workspace.rootPath,
    sessionId: session.id,
    updates,
  });
}

export function trackSessionEvent(
  { services }: SessionContext,
  session: SessionInstance,
  name: string,
  properties?: Record<string, string | undefined>,
): void {
  services.trackEvent(name, { session_id: session.id, workspace_id: session.workspace.id, ...properties });
}
