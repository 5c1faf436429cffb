/*
 * Plans the rescue of sessions left in workspace folders, without copying anything itself. Each
 * session folder found there is a duplicate if the active workspace has its id, a recovery if it
 * holds a known session file, and is otherwise left out of the plan.
 */
import { existsSync, readdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { getWorkspaceSessionsPath } from '../workspaces/workspace-paths';
import {
  LEGACY_SESSION_JSONL_FILENAME,
  LEGACY_SESSION_RECORD_FILENAME,
  OSTRAL_SIDECAR_FILENAME,
} from './session-paths';

interface SessionFolder {
  sessionId: string;
  sourcePath: string;
}

export interface OrphanedSessionRecoveryPlan {
  /** Folders to copy into the active workspace. */
  recoveries: SessionFolder[];
  orphanedWorkspacePaths: string[];
  /** Folders whose id the active workspace has already. */
  skippedDuplicates: SessionFolder[];
}

/**
 * One of the three files is enough, so sessions that were never migrated count too.
 */
export function hasRecoverableSessionArtifacts(sessionDir: string): boolean {
  return [OSTRAL_SIDECAR_FILENAME, LEGACY_SESSION_RECORD_FILENAME, LEGACY_SESSION_JSONL_FILENAME].some(
    (file) => existsSync(join(sessionDir, file)),
  );
}

/** A failed listing throws, so that the recovery is tried again instead of being recorded as done. */
function listFoldersOrThrow(parent: string): string[] {
  // A missing folder is an ordinary case and counts as empty.
  if (!existsSync(parent)) return [];
  return readdirSync(parent, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map((entry) => entry.name);
}

/** Finds the sessions of workspace folders that the configuration no longer lists. Only reads the disk. */
export function computeOrphanedSessionRecoveryPlan(
  workspacesDir: string,
  configuredWorkspaces: readonly { id: string; rootPath: string }[],
  activeWorkspaceId: string | null | undefined,
): OrphanedSessionRecoveryPlan {
  const plan: OrphanedSessionRecoveryPlan = {
    recoveries: [],
    orphanedWorkspacePaths: [],
    skippedDuplicates: [],
  };
  const active = configuredWorkspaces.find(({ id }) => id === activeWorkspaceId);
  // Without an active workspace there is no place to copy to, so the plan stays empty and no
  // folder is listed.
  if (!active) return plan;

  // Both sides of the comparison are resolved, so a trailing slash or a ".." in a configured path
  // does not make its workspace look orphaned.
  const configuredPaths = new Set(configuredWorkspaces.map(({ rootPath }) => resolve(rootPath)));
  // Every folder name counts as taken, whether or not the folder holds session files.
  const presentIds = new Set(listFoldersOrThrow(getWorkspaceSessionsPath(active.rootPath)));
  for (const name of listFoldersOrThrow(workspacesDir)) {
    const workspacePath = resolve(workspacesDir, name);
    if (configuredPaths.has(workspacePath)) continue;
    const sessionsDir = getWorkspaceSessionsPath(workspacePath);
    const plannedBefore = plan.recoveries.length;
    for (const sessionId of listFoldersOrThrow(sessionsDir)) {
      const folder = { sessionId, sourcePath: join(sessionsDir, sessionId) };
      if (presentIds.has(sessionId)) plan.skippedDuplicates.push(folder);
      else if (hasRecoverableSessionArtifacts(folder.sourcePath)) plan.recoveries.push(folder);
    }
    // A workspace is listed only if it added a recovery: a count that goes from 2 to 3 lists it,
    // while one with nothing but duplicates stays at 2 and is left out.
    if (plan.recoveries.length > plannedBefore) plan.orphanedWorkspacePaths.push(workspacePath);
  }
  return plan;
}
