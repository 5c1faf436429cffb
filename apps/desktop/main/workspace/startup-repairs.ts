/*
 * Repairs stored workspace data at startup in two independent ways: it copies sessions out of
 * unlisted workspace folders, and it corrects the folder paths of listed workspaces. Each repair
 * loads the configuration, asks a planning function what to do, carries the plan out and records
 * in the configuration that it has run. That record makes later starts return early. Session
 * recovery can also record a partial result, which the next start picks up.
 */
import { cpSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { ROOT_CONTEXT } from '@opentelemetry/api';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { computeWorkspacePathRecoveryPlan } from '@ostral/core/workspaces/workspace-plans';
import { loadStoredConfig, saveConfig, setConfigValue } from '@ostral/shared/config/config-file';
import { renameFileSync } from '@ostral/shared/files/rename-file';
import { mainLog } from '@ostral/shared/logging/logger';
import {
  computeOrphanedSessionRecoveryPlan,
  hasRecoverableSessionArtifacts,
} from '@ostral/shared/sessions/orphan-recovery';
import { getTracer } from '@ostral/shared/telemetry/tracer';
import { buildDeduplicatedDiskIndex } from '@ostral/shared/workspaces/disk-index';
import {
  discoverWorkspacesInDefaultLocation,
  workspaceContentScore,
} from '@ostral/shared/workspaces/workspace-folders';
import { getDefaultWorkspacesDir, getWorkspaceSessionsPath } from '@ostral/shared/workspaces/workspace-paths';

/** Copies beside the target first, so that a half-copied session is never listed. */
function copySession(
  sessionsDir: string,
  { sessionId, sourcePath }: { sessionId: string; sourcePath: string },
): boolean {
  const target = join(sessionsDir, sessionId);
  const copy = `${target}.tmp`;
  try {
    mkdirSync(sessionsDir, { recursive: true });
    // Keeps symbolic links exactly as written, where the default would resolve relative ones to
    // absolute paths.
    cpSync(sourcePath, copy, { recursive: true, verbatimSymlinks: true });
    // Checks the copy, not the source, so an incomplete result counts as failed and is tried
    // again.
    if (!hasRecoverableSessionArtifacts(copy)) return false;
    renameFileSync(copy, target);
    return true;
  } catch (error) {
    mainLog.warn(`[Startup] Failed to recover session ${sessionId}: ${toErrorMessage(error)}`);
    return false;
  } finally {
    // Runs on each outcome. After a successful rename there is nothing left, which force
    // tolerates; after a failure it clears the partial copy, and with it whatever blocked that
    // path, so a retry can succeed.
    rmSync(copy, { recursive: true, force: true });
  }
}

/** Once per configuration: brings the sessions of workspace folders it no longer lists into the default one. */
export function recoverOrphanedSessions(): void {
  const config = loadStoredConfig();
  if (!config?.defaultWorkspaceId || config.orphanedSessionsRecovered === true) return;
  // Undefined on the first run, otherwise the ids that failed last time.
  const left = config.orphanedSessionsRecovered;
  const {
    recoveries: found,
    orphanedWorkspacePaths,
    skippedDuplicates,
  } = computeOrphanedSessionRecoveryPlan(
    getDefaultWorkspacesDir(),
    config.workspaces,
    config.defaultWorkspaceId,
  );
  // The user may have deleted one that an earlier start brought over.
  const recoveries = left ? found.filter(({ sessionId }) => left.includes(sessionId)) : found;
  const attributes = {
    'recovery.session_count': recoveries.length,
    'recovery.orphaned_workspace_count': orphanedWorkspacePaths.length,
  };
  // The root context makes this span the start of its own trace.
  const span = getTracer().startSpan('startup.orphan_recovery', { attributes }, ROOT_CONTEXT);
  const target = config.workspaces.find(({ id }) => id === config.defaultWorkspaceId);
  let failed: typeof recoveries = [];
  if (target && recoveries.length > 0) {
    // On a full disk, for example. The next start tries these again.
    failed = recoveries.filter((session) => !copySession(getWorkspaceSessionsPath(target.rootPath), session));
    mainLog.info(
      `[Startup] Recovered ${recoveries.length - failed.length} orphaned session(s) from ${orphanedWorkspacePaths.length} old workspace(s)`,
    );
  }
  if (skippedDuplicates.length > 0)
    mainLog.info(`[Startup] Skipped ${skippedDuplicates.length} duplicate session(s) during recovery`);
  span.end();
  // Stores true when nothing failed, otherwise the failed ids. If "a" and "b" are copied and "c"
  // fails, ["c"] is stored and the next start looks at "c" alone.
  setConfigValue(
    'orphanedSessionsRecovered',
    failed.length === 0 || failed.map(({ sessionId }) => sessionId),
  );
}

/** Once per configuration: points each workspace at the folder that really holds its data. */
export function repairWorkspacePaths(): void {
  const config = loadStoredConfig();
  // An empty workspace list returns before the marker is set, so the repair still happens once
  // there are workspaces.
  if (!config?.workspaces.length || config.workspacePathsDeduplicatedV2) return;
  const diskIndex = buildDeduplicatedDiskIndex(discoverWorkspacesInDefaultLocation(), config.workspaces);
  const repairs = computeWorkspacePathRecoveryPlan(config.workspaces, diskIndex, workspaceContentScore);
  for (const workspace of config.workspaces) {
    // A workspace without a planned repair keeps its path.
    workspace.rootPath =
      repairs.find(({ workspaceId }) => workspaceId === workspace.id)?.newPath ?? workspace.rootPath;
  }
  if (repairs.length > 0)
    mainLog.info(`[Startup] Recovered ${repairs.length} workspace path(s) to data-rich directories`);
  // Saved even when no path changed, so that later starts skip the disk scan.
  saveConfig({ ...config, workspacePathsDeduplicatedV2: true });
}
