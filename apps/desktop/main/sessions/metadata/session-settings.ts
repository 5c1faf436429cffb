/*
 * Changes what a session is called, where it works, which project, schedule or task it belongs to
 * and whether it is listed. The setters follow one path: resolve the session, change it in memory,
 * then queue the write and tell the windows. In the patches null stands for a cleared field, where
 * the session itself holds undefined. Renaming also adopts the chat, and a new working directory
 * reaches the agent before it is saved.
 */
import { isDurablePendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { findFolder, WAKE_MS } from '@ostral/shared/files/folder-reach';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { mirrorSessionRuntimeTitle } from '../../session-runtime/local/metadata-mirror';
import { retargetRuntimeBindingForWorkingDirectory } from '../../session-runtime/local/runtime-binding';
import { removePendingUserActionRequestAndBroadcast } from '../prompts/open-prompts';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { adoptSession } from './adopt-session';
import { noteFolder } from './note-folder';
import { saveBasics } from './session-changes';

export function renameSession(context: SessionContext, sessionId: string, name: string): void {
  const session = context.sessions.resolve(sessionId);
  if (!session) return;
  // Adoption comes before the name is set, because for a chat that an automation began it keeps
  // the present description as the run's result.
  adoptSession(context, session);
  session.name = name;
  saveBasics(context, session, { name });
  void mirrorSessionRuntimeTitle(session, name);
}

/** For the user, to whom a task and its chat are one. */
export async function renameChat(context: SessionContext, sessionId: string, name: string): Promise<void> {
  renameSession(context, sessionId, name);
  // The chat has its new name before the task is asked to follow, so a failure there does not undo
  // it.
  const taskId = context.sessions.resolve(sessionId)?.todoTaskId;
  if (taskId) await context.services.renameTask?.(taskId, name);
}

export async function updateWorkingDirectory(
  context: SessionContext,
  sessionId: string,
  path: string,
): Promise<void> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return;
  session.workingDirectory = path;
  session.agent?.updateWorkingDirectory(path);
  // The runtime's own directory follows only if the binding could still be moved; otherwise just
  // the session and the agent's setting change.
  if (retargetRuntimeBindingForWorkingDirectory(session, path).retargetRuntimeCwd) {
    context.log.info(
      `Session ${session.id}: runtime cwd binding updated to ${path} (no runtime session yet)`,
    );
    session.agent?.retargetRuntimeCwd(path);
  }
  saveBasics(context, session, { workingDirectory: path });
  // The change is already saved and shown, so a folder that is slow to answer holds up only the
  // note. `noteFolder` reads the session's directory again, so if another was chosen during the
  // wait, that one is noted.
  await findFolder(expandPath(path), WAKE_MS);
  await noteFolder(context, session);
}

export function setSessionProject(
  context: SessionContext,
  sessionId: string,
  projectId: string | undefined,
): void {
  const session = context.sessions.resolve(sessionId);
  if (!session) return;
  session.projectId = projectId;
  saveBasics(context, session, { projectId: projectId ?? null });
}

export function setSessionSchedule(
  context: SessionContext,
  sessionId: string,
  scheduledAt: number | null,
): void {
  const session = context.sessions.resolve(sessionId);
  if (!session) return;
  // Only null clears the schedule; a time of 0 would be kept.
  session.scheduledAt = scheduledAt ?? undefined;
  saveBasics(context, session, { scheduledAt });
}

export function setSessionHidden(context: SessionContext, sessionId: string, hidden: boolean): void {
  const session = context.sessions.resolve(sessionId);
  if (!session) return;
  session.hidden = hidden;
  // Not `saveBasics`, as this goes out as a flags update; unlike `flushFlags`, it does not wait
  // for the disk.
  context.persistSession(session);
  context.events.sendUpdate(session, { kind: 'metadata_flags', patch: { hidden } });
  context.log.info(`Session ${session.id}: hidden set to ${hidden}`);
}

/** For a chat that its task no longer needs: it is listed, and what it asked for the task is no longer open. */
export function releaseFromTask(context: SessionContext, session: SessionInstance): void {
  // The id has to be copied before the next line clears it.
  session.formerTaskId = session.todoTaskId;
  session.todoTaskId = undefined;
  // The filter makes a list of its own, so removing requests from the session during the loop
  // skips none.
  for (const { requestId } of session.pendingUserActionRequests.filter(isDurablePendingUserActionRequest))
    removePendingUserActionRequestAndBroadcast(context, session, requestId);
  // Last, so that the write it queues comes after the task's fields have changed.
  setSessionHidden(context, session.id, false);
}
