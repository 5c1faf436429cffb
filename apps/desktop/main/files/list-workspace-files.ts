import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { isFindable } from '@ostral/core/sessions/is-findable';
import { followRenamedFolder } from '@ostral/core/sessions/renamed-folders';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { readStoredSessionMetadata, type SessionMetadata } from '@ostral/shared/sessions/session-metadata';
import { listSessionsInSteps } from '@ostral/shared/sessions/storage';
import { collectSessionFiles, type SessionFile } from './session-files';

type SessionCache = Map<string, { stamp: number; files: SessionFile[] }>;

const MAX_CACHED_WORKSPACES = 8;
const TRANSCRIPT_READ_CONCURRENCY = 8;

/** By workspace folder, the least recently listed first. */
const caches = new Map<string, SessionCache>();

function takeCache(workspaceRootPath: string): SessionCache {
  const cache: SessionCache = caches.get(workspaceRootPath) ?? new Map();
  caches.delete(workspaceRootPath);
  caches.set(workspaceRootPath, cache);
  for (const stale of [...caches.keys()].slice(0, -MAX_CACHED_WORKSPACES)) caches.delete(stale);
  return cache;
}

async function listFilesOf(
  workspaceRootPath: string,
  sessions: readonly SessionMetadata[],
): Promise<WorkspaceFileItem[]> {
  const cache = takeCache(workspaceRootPath);

  // The readers share one iterator, so each session is taken once.
  const waiting = sessions.values();
  async function refreshCache(): Promise<void> {
    for (const { id, lastMessageAt, lastUsedAt, turnOfRun } of waiting) {
      const stamp = lastMessageAt ?? lastUsedAt;
      if (cache.get(id)?.stamp === stamp) continue;
      const files = await collectSessionFiles(workspaceRootPath, id, stamp);
      // A turn that is under way goes on making files, and one that is stopped leaves the stamp as it was.
      cache.set(id, { stamp: turnOfRun ? 0 : stamp, files });
    }
  }
  await Promise.all(Array.from({ length: TRANSCRIPT_READ_CONCURRENCY }, refreshCache));

  return sessions
    .flatMap(({ id, name, preview, projectId, folders }) => {
      // Not cached, because a rename or a move does not change the stamp.
      const sessionFields = {
        sessionId: id,
        ...withoutUndefined({ sessionName: name, sessionPreview: preview, projectId }),
      };
      const placeOf = (path?: string) => path && followRenamedFolder(path, folders);
      return (cache.get(id)?.files ?? []).map((file) => ({
        ...file,
        ...sessionFields,
        ...withoutUndefined({
          storedPath: placeOf(file.storedPath),
          originalPath: placeOf(file.originalPath),
        }),
      }));
    })
    .sort((a, b) => b.attachedAt - a.attachedAt);
}

/** The reports of two runs of an automation can have one name and place. Then the earlier row opens the later report. */
function markFormer(newestFirst: readonly WorkspaceFileItem[]): WorkspaceFileItem[] {
  const paths = new Set<string>();
  return newestFirst.map((file) => {
    const { source, storedPath, originalPath = storedPath } = file;
    if (source !== 'work_result_file' || !originalPath) return file;
    if (paths.has(originalPath)) return { ...file, isListedAgain: true };
    paths.add(originalPath);
    return file;
  });
}

/** Every file that was attached to or produced in the sessions that the user can come upon, newest first. */
export async function listWorkspaceFiles(workspaceRootPath: string): Promise<WorkspaceFileItem[]> {
  const sessions = (await listSessionsInSteps(workspaceRootPath)).filter(isFindable);
  const cache = takeCache(workspaceRootPath);
  const listed = new Set(sessions.map(({ id }) => id));
  for (const id of cache.keys()) if (!listed.has(id)) cache.delete(id);
  const files = markFormer(await listFilesOf(workspaceRootPath, sessions));
  // Each run of the heartbeat writes into the memories, which have a page of their own.
  const runs = new Set(sessions.filter(isHeartbeatSession).map(({ id }) => id));
  return files.filter(
    ({ sessionId, storedPath = '' }) => !runs.has(sessionId) || !pathStartsWith(storedPath, getMemoryDir()),
  );
}

/** One session's own files, also when it is hidden. An open chat asks at every turn, so the others are not read. */
export async function listSessionFiles(
  workspaceRootPath: string,
  sessionId: string,
): Promise<WorkspaceFileItem[]> {
  // It asks the moment a turn ends, when the stored stamp may still be that of the turn's start.
  takeCache(workspaceRootPath).delete(sessionId);
  const session = readStoredSessionMetadata(workspaceRootPath, sessionId);
  return listFilesOf(workspaceRootPath, session ? [session] : []);
}
