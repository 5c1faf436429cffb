import { setImmediate as nextTask } from 'node:timers/promises';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import {
  clearSessionImageModel,
  setSessionImageModel,
} from '@ostral/shared/session-tools/session-image-model';
import type { SessionMetadata } from '@ostral/shared/sessions/session-metadata';
import { listSessions, listSessionsInSteps } from '@ostral/shared/sessions/storage';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { loadWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { readConnectionSlugs } from '../../session-runtime/launch/normalize-session-binding';
import {
  buildSessionInstanceFromMetadata,
  refreshSessionInstanceFromDiscovery,
} from '../build-session-instance';
import { clampContextWindowForSession } from '../metadata/model-settings';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { evictSessionInstance } from './delete-session';
import { normalizeSessionsOnLoad, type StoredSession } from './normalize-sessions';

/** By workspace root. */
type Listings = ReadonlyMap<string, SessionMetadata[] | undefined>;

interface Discovery {
  stored: StoredSession[];
  sessions: Map<string, SessionInstance>;
  unlistableWorkspaceIds: Set<string>;
}

/** Reads metadata only. A workspace that cannot be listed does not take the others with it. */
function discoverSessionsFromDisk({ log }: SessionContext, listings?: Listings): Discovery {
  const discovery: Discovery = { stored: [], sessions: new Map(), unlistableWorkspaceIds: new Set() };
  const connectionSlugs = readConnectionSlugs();
  for (const workspace of getWorkspaces()) {
    try {
      const defaultDirectory = loadWorkspaceConfig(workspace.rootPath)?.defaults?.workingDirectory;
      for (const metadata of listings?.get(workspace.rootPath) ?? listSessions(workspace.rootPath)) {
        discovery.stored.push({ workspace, metadata });
        discovery.sessions.set(
          metadata.id,
          buildSessionInstanceFromMetadata(workspace, metadata, defaultDirectory, connectionSlugs),
        );
      }
    } catch (error) {
      discovery.unlistableWorkspaceIds.add(workspace.id);
      log.warn('Failed to load sessions from disk:', workspace.rootPath, error);
      recordError(error, { 'error.type': 'session_load_from_disk' });
    }
  }
  return discovery;
}

/** A session that is already in memory keeps its object, and with it its agent, turn, queue and transcript. */
function applyDiscoveredSessionMetadata(
  { sessions, authRequests }: SessionContext,
  discovered: SessionInstance,
): void {
  const { id, imageModel, contextWindowBeforeCompaction: window } = discovered;
  if (window) discovered.contextWindowBeforeCompaction = clampContextWindowForSession(discovered, window);
  const live = sessions.get(id);
  if (live) refreshSessionInstanceFromDiscovery(live, discovered);
  else {
    sessions.set(id, discovered);
    authRequests.restore(discovered);
  }
  if (imageModel) setSessionImageModel(id, imageModel);
  else clearSessionImageModel(id);
}

async function adoptSessionsOnDisk(context: SessionContext, listings?: Listings): Promise<void> {
  const { sessions, log } = context;
  // Nothing waits between the discovery and its effect on the registry, so no create or delete can fall in between.
  const { stored, sessions: found, unlistableWorkspaceIds } = discoverSessionsFromDisk(context, listings);
  for (const id of context.deletingSessionIds) found.delete(id);
  const vanished = sessions
    .list()
    .filter(({ id, workspace }) => !found.has(id) && !unlistableWorkspaceIds.has(workspace.id));
  const evictions = vanished.map((session) =>
    evictSessionInstance(context, session, 'session_reconciled_missing'),
  );
  for (const session of found.values()) applyDiscoveredSessionMetadata(context, session);
  log.info(`Loaded ${found.size} sessions from disk (metadata only)`);

  await Promise.all([...evictions, normalizeSessionsOnLoad(context, stored)]);
  // With thousands of sessions the steps on either side are long, and a window may be waiting.
  await nextTask();
  context.search.indexAllHeaders(sessions.list());
}

/** Makes the registry match the folders on disk, after a sign-in or an import. */
export async function reloadSessions(context: SessionContext): Promise<void> {
  // What is on disk is about to be taken for the truth.
  await context.store.flushAllSessions();
  await adoptSessionsOnDisk(context);
}

/** Fills the registry at start-up. The first windows load their pages meanwhile, and this process serves those. */
export async function loadSessions(context: SessionContext): Promise<void> {
  const listings = new Map<string, SessionMetadata[] | undefined>();
  // The discovery tries a workspace that cannot be listed again, and reports it.
  for (const { rootPath } of getWorkspaces())
    listings.set(rootPath, await listSessionsInSteps(rootPath).catch(() => undefined));
  // Whoever registered a session during those waits may have changed what was read.
  const isUntouched = context.sessions.list().length === 0;
  await (isUntouched ? adoptSessionsOnDisk(context, listings) : reloadSessions(context));
}
