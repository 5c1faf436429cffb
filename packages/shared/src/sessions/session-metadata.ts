/*
 * Turns a session's sidecar into the record that listings show. The latest sidecar is preferred,
 * and migration is tried only when there is none. What the sidecar leaves out is filled in from
 * the file system: the folder's time stands in for missing dates, and plans are counted on each
 * read. A session without a sidecar or without any date comes out as null, so callers can drop it.
 */
import { readdirSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { pickDefined } from '@ostral/core/records/pick';
import { CURRENT_SESSION_SCHEMA_VERSION } from '@ostral/core/sessions/session-binding';
import { pickSessionFields, type SessionFields } from '@ostral/core/sessions/session-fields';
import { expandPath } from '../paths/portable-path';
import { readLatestSidecar } from './latest-sidecar';
import { isSuccessfulLegacyMigration, migrateLegacySessionJsonl } from './legacy/jsonl-migration';
import { getSessionPath, getSessionPlansPath } from './session-paths';
import { type OstralSidecar, readSidecarInFolder } from './sidecar';

/** A stored session as it is listed. */
export interface SessionMetadata
  extends SessionFields,
    Pick<OstralSidecar, (typeof LISTED_SIDECAR_KEYS)[number]> {
  id: string;
  workspaceRootPath: string;
  /**
   * The current version for each listed session, whatever `sidecarVersion` its file carries.
   */
  sessionSchemaVersion: number;
  name?: string;
  createdAt: number;
  lastUsedAt: number;
  messageCount: number;
  sdkCwd?: string;
  /** Absent when there are no plans. */
  planCount?: number;
}

/** Besides the fields that every record of a session has. */
const LISTED_SIDECAR_KEYS = [
  'sdkSessionId',
  'lastMessageRole',
  'lastFinalMessageId',
  'pendingUserActionRequests',
  'turnOfRun',
] as const;

interface PlanFile {
  name: string;
  path: string;
  modifiedAt: number;
}

/**
 * Failure gives undefined instead of an error, and the callers decide what it means: a plan gets
 * time 0 and sorts last, while a session without a stored date is not listed.
 */
function statSafeMtime(path: string): number | undefined {
  try {
    return statSync(path).mtimeMs;
  } catch {
    return undefined;
  }
}

/** The session's Markdown plans, newest first. */
export function listPlanFiles(workspaceRootPath: string, sessionId: string): PlanFile[] {
  try {
    const plansDir = getSessionPlansPath(workspaceRootPath, sessionId);
    return readdirSync(plansDir)
      .filter((file) => file.endsWith('.md'))
      .map((file) => {
        const path = join(plansDir, file);
        return { name: basename(file, '.md'), path, modifiedAt: statSafeMtime(path) ?? 0 };
      })
      .sort((a, b) => b.modifiedAt - a.modifiedAt);
  } catch {
    // A session without a plans folder ends here, and so does an id that `getSessionPath` refuses,
    // since the path is built inside the `try`.
    return [];
  }
}

/** Sidecars store absolute paths, but one in portable form is accepted too. */
export function expandStoredPath(path: string | undefined): string | undefined {
  return path && typeof path === 'string' ? expandPath(path) : undefined;
}

export function sidecarToMetadata(
  sidecar: OstralSidecar,
  workspaceRootPath: string,
  sessionId: string,
  sessionDir: string,
): SessionMetadata | null {
  // `??` keeps a stored 0; only a missing date falls back to the folder's modification time.
  const createdAt = sidecar.createdAt ?? statSafeMtime(sessionDir);
  const lastUsedAt = sidecar.lastUsedAt ?? statSafeMtime(sessionDir);
  if (createdAt === undefined || lastUsedAt === undefined) return null;
  // Keys written after the spreads win over equal keys inside them, so the expanded
  // `workingDirectory` replaces a picked one. Keep the spreads first.
  return {
    ...pickSessionFields(sidecar),
    ...pickDefined(sidecar, LISTED_SIDECAR_KEYS),
    id: sessionId,
    workspaceRootPath,
    sessionSchemaVersion: CURRENT_SESSION_SCHEMA_VERSION,
    name: sidecar.customTitle,
    createdAt,
    lastUsedAt,
    messageCount: sidecar.messageCount ?? 0,
    planCount: listPlanFiles(workspaceRootPath, sessionId).length || undefined,
    workingDirectory: expandStoredPath(sidecar.workingDirectory),
    sdkCwd: expandStoredPath(sidecar.sdkCwd),
  };
}

/** Reads one session's metadata, migrating an older format on the way. */
export function readStoredSessionMetadata(
  workspaceRootPath: string,
  sessionId: string,
  sessionDir = getSessionPath(workspaceRootPath, sessionId),
): SessionMetadata | null {
  let sidecar = readLatestSidecar(workspaceRootPath, sessionId);
  if (
    !sidecar &&
    isSuccessfulLegacyMigration(migrateLegacySessionJsonl(workspaceRootPath, sessionId, { sessionDir }))
  ) {
    // The migration's result only tells whether it succeeded, so the sidecar is read back from the
    // folder.
    sidecar = readSidecarInFolder(sessionDir);
  }
  return sidecar && sidecarToMetadata(sidecar, workspaceRootPath, sessionId, sessionDir);
}
