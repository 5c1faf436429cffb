/*
 * Creates a session on disk and returns its record. The id comes first, then its folder, which
 * doubles as the working folder of the engine when no other applies. The same set of fields goes
 * into both the stored sidecar and the returned record, so the two agree.
 */
import { pickDefined } from '@ostral/core/records/pick';
import { SESSION_OWNED_FIELDS, type SessionFields } from '@ostral/core/sessions/session-fields';
import { expandPath } from '../paths/portable-path';
import { sessionPersistenceQueue } from './persistence-queue';
import { generateSessionId } from './session-id';
import { ensureSessionDir } from './session-paths';
import { localSdkTranscriptState, OSTRAL_SIDECAR_VERSION, type OstralSidecar } from './sidecar';

export interface CreateStoredSessionOptions extends SessionFields {
  name?: string;
  /** A folder, "none" (the session works in its own folder) or "user_default", which is also the default. */
  workingDirectory?: string;
  workspaceDefaultWorkingDirectory?: string;
  /** Ids to avoid besides those of this workspace. */
  reservedIds?: Iterable<string>;
}

export interface StoredSessionRecord extends SessionFields {
  id: string;
  workspaceRootPath: string;
  name?: string;
  createdAt: number;
  lastUsedAt: number;
  compactionCount: number;
  sdkCwd: string;
}

/**
 * A request wins over the workspace default, and "none" from either leaves `workingDirectory`
 * undefined. With no request and a default of `/work`, both results are `/work`; with a request of
 * "none", `sdkCwd` is the isolated folder.
 */
export function resolveNewLocalClaudeRuntime(input: {
  requestedWorkingDirectory?: string;
  workspaceDefaultWorkingDirectory?: string;
  isolatedSessionCwd: string;
}): { workingDirectory?: string; sdkCwd: string } {
  // An empty string counts as no request, which `??` would not do.
  const requested = input.requestedWorkingDirectory || 'user_default';
  const folder = requested === 'user_default' ? input.workspaceDefaultWorkingDirectory : requested;
  const workingDirectory = folder && folder !== 'none' ? expandPath(folder) : undefined;
  return { workingDirectory, sdkCwd: workingDirectory ?? input.isolatedSessionCwd };
}

export async function createSession(
  workspaceRootPath: string,
  options: CreateStoredSessionOptions = {},
): Promise<StoredSessionRecord> {
  // No wait may come between choosing the id and creating its folder, or two sessions could share one.
  const sessionId = generateSessionId(workspaceRootPath, options.reservedIds);
  const sessionDir = ensureSessionDir(workspaceRootPath, sessionId);
  const now = Date.now();
  // The picked options come first, so that the values set here win over any of the same name.
  const fields = {
    ...pickDefined(options, SESSION_OWNED_FIELDS),
    createdAt: now,
    lastUsedAt: now,
    compactionCount: 0,
    ...resolveNewLocalClaudeRuntime({
      requestedWorkingDirectory: options.workingDirectory,
      workspaceDefaultWorkingDirectory: options.workspaceDefaultWorkingDirectory,
      isolatedSessionCwd: sessionDir,
    }),
  };
  const sidecar: OstralSidecar = {
    sidecarVersion: OSTRAL_SIDECAR_VERSION,
    sessionId,
    customTitle: options.name,
    messageCount: 0,
    ...fields,
    transcriptState: localSdkTranscriptState(),
    pendingInputs: [],
  };
  sessionPersistenceQueue.enqueue({ sessionId, workspaceRootPath, sidecar });
  // Waits for the queued write, so the caller gets the record only after the flush has finished.
  await sessionPersistenceQueue.flush(sessionId, workspaceRootPath);
  return { id: sessionId, workspaceRootPath, name: options.name, ...fields };
}
