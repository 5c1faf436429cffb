import { migrateLegacyRecordToOstralSidecar } from './legacy/record-migration';
import { type SessionPersistenceQueue, sessionPersistenceQueue } from './persistence-queue';
import { type OstralSidecar, readOstralSidecar } from './sidecar';

/**
 * The sidecar that every change must start from: the one waiting in the queue, else the file, else an older
 * record migrated on the spot. Starting from the file alone would undo changes that are not written yet.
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
