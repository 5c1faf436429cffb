import { existsSync, readdirSync, rmSync } from 'node:fs';
import { lstat, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as nextTask } from 'node:timers/promises';
import { pickDefined } from '@ostral/core/records/pick';
import { deleteFolderWhole } from '../files/delete-folder';
import { sessionLog } from '../logging/logger';
import { perf } from '../perf/perf';
import { getWorkspaceSessionsPath } from '../workspaces/workspace-paths';
import { createSession } from './create-session';
import { readSidecarToChange } from './latest-sidecar';
import { applyMetadataPatch, type SessionMetadataPatch } from './metadata-patch';
import { sessionPersistenceQueue } from './persistence-queue';
import { readStoredSessionMetadata, type SessionMetadata } from './session-metadata';
import {
  getOpenedAttachmentsPath,
  getSessionPath,
  getTableFilesPath,
  LEGACY_SESSION_JSONL_FILENAME,
  LEGACY_SESSION_RECORD_FILENAME,
  OSTRAL_SIDECAR_FILENAME,
} from './session-paths';

/** A few milliseconds of reading. */
const SESSIONS_PER_TASK = 25;

function cleanupLegacyTmpFiles(sessionDir: string): void {
  const staleFile = join(sessionDir, `${LEGACY_SESSION_JSONL_FILENAME}.tmp`);
  try {
    if (existsSync(staleFile)) rmSync(staleFile);
  } catch {
    // A leftover that cannot be removed does no harm.
  }
}

export function listSessionFolders(workspaceRootPath: string): string[] {
  const sessionsDir = getWorkspaceSessionsPath(workspaceRootPath);
  if (!existsSync(sessionsDir)) return [];
  return readdirSync(sessionsDir, { withFileTypes: true }).flatMap((entry) =>
    entry.isDirectory() ? entry.name : [],
  );
}

function readSessionFolders(workspaceRootPath: string, names: string[]): SessionMetadata[] {
  const sessionsDir = getWorkspaceSessionsPath(workspaceRootPath);
  return names.flatMap((name) => {
    const sessionDir = join(sessionsDir, name);
    cleanupLegacyTmpFiles(sessionDir);
    return readStoredSessionMetadata(workspaceRootPath, name, sessionDir) ?? [];
  });
}

const lastUsedFirst = (a: SessionMetadata, b: SessionMetadata) => b.lastUsedAt - a.lastUsedAt;

/** The workspace's stored sessions, last used first. No transcript is read. */
export function listSessions(workspaceRootPath: string): SessionMetadata[] {
  const timing = perf.span('session.listSessions');
  try {
    const folders = listSessionFolders(workspaceRootPath);
    timing.mark('readdir');
    const sessions = readSessionFolders(workspaceRootPath, folders);
    timing.mark('parsed');
    timing.setMetadata('count', sessions.length);
    return sessions.sort(lastUsedFirst);
  } finally {
    timing.end();
  }
}

/** The same list, read a little at a time so that the process goes on serving its windows. */
export async function listSessionsInSteps(workspaceRootPath: string): Promise<SessionMetadata[]> {
  const folders = listSessionFolders(workspaceRootPath);
  const sessions: SessionMetadata[] = [];
  for (let start = 0; start < folders.length; start += SESSIONS_PER_TASK) {
    if (start > 0) await nextTask();
    sessions.push(...readSessionFolders(workspaceRootPath, folders.slice(start, start + SESSIONS_PER_TASK)));
  }
  return sessions.sort(lastUsedFirst);
}

export function listActiveSessions(workspaceRootPath: string): SessionMetadata[] {
  return listSessions(workspaceRootPath).filter((session) => session.isArchived !== true);
}

const LATEST_SESSION_KEYS = [
  'id',
  'sdkSessionId',
  'workspaceRootPath',
  'name',
  'createdAt',
  'lastUsedAt',
] as const;

export async function getOrCreateLatestSession(
  workspaceRootPath: string,
): Promise<Pick<SessionMetadata, (typeof LATEST_SESSION_KEYS)[number]>> {
  const [latest] = listActiveSessions(workspaceRootPath);
  return latest ? pickDefined(latest, LATEST_SESSION_KEYS) : createSession(workspaceRootPath);
}

/** Does nothing for a session without metadata, and rejects when the patch could not be written. */
export async function updateSessionMetadata(
  workspaceRootPath: string,
  sessionId: string,
  patch: SessionMetadataPatch,
): Promise<void> {
  const stored = readSidecarToChange(workspaceRootPath, sessionId);
  if (!stored) return;
  await sessionPersistenceQueue.writeNow({
    sessionId,
    workspaceRootPath,
    sidecar: applyMetadataPatch(stored, patch),
  });
}

const RECORD_FILENAMES = [
  OSTRAL_SIDECAR_FILENAME,
  LEGACY_SESSION_RECORD_FILENAME,
  LEGACY_SESSION_JSONL_FILENAME,
];

/** Whether it is a file that makes a folder a session, or a damaged one that was set aside. */
export const isRecordName = (name: string) => RECORD_FILENAMES.some((record) => name.startsWith(record));

/**
 * Whether anything in a session's folder was written, renamed or moved there after `time`, apart from records and
 * hidden files. What is renamed or moved keeps its time of writing, and a folder's contents keep all their times.
 */
export async function hasFileChangedSince(sessionDir: string, time: number): Promise<boolean> {
  const entries = await readdir(sessionDir, { recursive: true, withFileTypes: true }).catch(() => undefined);
  // What cannot be looked through may hold the user's work.
  if (!entries) return existsSync(sessionDir);
  for (const entry of entries) {
    if (entry.name.startsWith('.') || isRecordName(entry.name)) continue;
    const changed = await lstat(join(entry.parentPath, entry.name)).catch(() => undefined);
    // A folder that was made in the very millisecond of `time` is no change since.
    if (changed && Math.trunc(changed.ctimeMs) > time) return true;
  }
  return false;
}

/**
 * Whether the session's folder is gone. Cancel its queued writes first, or they bring it back. What its user has opened goes
 * before that: while a program has it, the session stays, or else nobody would look for the copy again.
 */
export async function deleteSession(workspaceRootPath: string, sessionId: string): Promise<boolean> {
  try {
    await deleteFolderWhole(getOpenedAttachmentsPath(workspaceRootPath, sessionId));
    await deleteFolderWhole(getSessionPath(workspaceRootPath, sessionId));
    // Earlier versions kept copies there.
    const tables = getTableFilesPath(workspaceRootPath, sessionId);
    await rm(tables, { recursive: true, force: true, maxRetries: 3 }).catch((error) =>
      sessionLog.warn(`Could not delete ${tables}:`, error),
    );
    return true;
  } catch (error) {
    sessionLog.warn(`Could not delete the folder of session ${sessionId}:`, error);
    return false;
  }
}
