import { closeSync, openSync } from 'node:fs';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { migrateLegacyRecordToOstralSidecar } from './legacy/record-migration';
import { type SessionPersistenceQueue, sessionPersistenceQueue } from './persistence-queue';
import { ostralSidecarPath } from './session-paths';
import { type OstralSidecar, readOstralSidecar } from './sidecar';

/**
 * The sidecar as it was last changed: the one waiting in the queue, else the file, else an older record migrated on
 * the spot.
 */
export function readLatestSidecar(
  workspaceRootPath: string,
  sessionId: string,
  queue: SessionPersistenceQueue = sessionPersistenceQueue,
): OstralSidecar | null {
  return (
    queue.peek(sessionId, workspaceRootPath) ??
    readOstralSidecar(workspaceRootPath, sessionId) ??
    migrateLegacyRecordToOstralSidecar(workspaceRootPath, sessionId)
  );
}

/**
 * The sidecar that every change must start from. Throws where the file cannot be opened just now: it may well be whole,
 * so the change has to fail rather than take its place.
 */
export function readSidecarToChange(
  workspaceRootPath: string,
  sessionId: string,
  queue: SessionPersistenceQueue = sessionPersistenceQueue,
): OstralSidecar | null {
  const queued = queue.peek(sessionId, workspaceRootPath);
  if (queued) return queued;
  try {
    closeSync(openSync(ostralSidecarPath(workspaceRootPath, sessionId), 'r'));
  } catch (error) {
    if (getErrorCode(error) !== 'ENOENT') throw error;
  }
  return readLatestSidecar(workspaceRootPath, sessionId, queue);
}
