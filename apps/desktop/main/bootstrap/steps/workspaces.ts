/*
 * Brings the local workspaces in line with the backend at startup, then loads and repairs them.
 * With an active sign-in, the backend listing is fetched under a deadline, written locally and
 * used to start the team memory and writing-style syncs. If no listing arrives, a timer keeps
 * trying to start those two syncs alone. Each startup step is wrapped so that its failure does not
 * stop the following ones.
 */
import type { Span } from '@opentelemetry/api';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { ensureBackendWorkspacesLocal } from '@ostral/shared/config/workspace-sync';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { mainLog } from '@ostral/shared/logging/logger';
import { setMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { loadWorkspace } from '@ostral/shared/workspaces/workspace-folders';
import { type BackendWorkspace, fetchBackendWorkspaces, findOrgId } from '../../backend/backend-workspaces';
import { recoverOrphanedSessions, repairWorkspacePaths } from '../../workspace/startup-repairs';
import { nonFatal } from '../non-fatal';
import type { Services } from '../services';

/** No window is open yet, so a backend that does not answer must not be waited for. */
const WORKSPACE_FETCH_LIMIT_MS = 5000;
const ACCOUNT_SYNC_RETRY_MS = 60_000;

interface AccountServices extends Pick<Services, 'backendFetch'> {
  authProvider: Pick<Services['authProvider'], 'getStatus'>;
  announcementPoller: Pick<Services['announcementPoller'], 'start'>;
  teamMemorySync: Pick<Services['teamMemorySync'], 'start'>;
  writingStyleSync: Pick<Services['writingStyleSync'], 'start'>;
}

function startAccountSync(
  { teamMemorySync, writingStyleSync }: AccountServices,
  workspaces: BackendWorkspace[],
): void {
  // Team memories belong to an organisation, so without an id only the writing styles start.
  // Neither start is awaited, and a failure in one leaves the other running.
  const orgId = findOrgId(workspaces);
  if (orgId)
    void nonFatal('[Startup] Team memory sync start failed (non-fatal):', () => teamMemorySync.start(orgId));
  void nonFatal('[Startup] Writing-style sync start failed (non-fatal):', () => writingStyleSync.start());
}

/** The machine may have started without a network, and the application can then run for weeks. */
function startAccountSyncLater(services: AccountServices): void {
  // Each timer fires once and arms a successor only after a failed listing, so attempts never
  // overlap.
  setTimeout(async () => {
    const { type } = await services.authProvider.getStatus();
    // The next sign-in starts it.
    if (type !== 'active') return;
    // A thrown network error becomes undefined and is then treated like a listing that is not ok:
    // both lead to another try in a minute.
    const listing = await fetchBackendWorkspaces(services.backendFetch).catch(() => undefined);
    if (listing?.ok) startAccountSync(services, listing.workspaces);
    else startAccountSyncLater(services);
  }, ACCOUNT_SYNC_RETRY_MS).unref();
}

async function listWorkspacesInTime(services: AccountServices): Promise<BackendWorkspace[] | undefined> {
  let workspaces: BackendWorkspace[] | undefined;
  try {
    const listing = await withDeadline(
      fetchBackendWorkspaces(services.backendFetch),
      WORKSPACE_FETCH_LIMIT_MS,
    );
    // An expired deadline shows up as a missing listing, and throwing makes the caller's wrapper
    // report it.
    if (!listing) throw new Error('The backend did not answer in time');
    if (listing.ok) workspaces = listing.workspaces;
    return workspaces;
  } finally {
    // Runs for a throw, a timeout and a listing that is not ok. An empty array is truthy, so an
    // answer with zero workspaces arms no retry.
    if (!workspaces) startAccountSyncLater(services);
  }
}

export async function syncWithBackend(services: AccountServices, span: Span): Promise<void> {
  const { authProvider, announcementPoller } = services;
  const status = await authProvider.getStatus();
  span.setAttribute('auth.status', status.type);
  if (status.type !== 'active') return;
  setMainTelemetryContext({ userEmail: status.userEmail });
  announcementPoller.start();

  const workspaces = await listWorkspacesInTime(services);
  // The listing was refused without an error; the retry is already armed.
  if (!workspaces) return;
  if (workspaces.length === 0) {
    mainLog.warn('[Startup] Backend returned 0 workspaces — skipping sync to avoid data loss');
    return;
  }
  ensureBackendWorkspacesLocal(workspaces);
  span.setAttribute('workspace.count', workspaces.length);
  mainLog.info(`[Startup] Synced ${workspaces.length} workspace(s) from backend`);
  startAccountSync(services, workspaces);
}

export async function prepareWorkspaces(services: Services): Promise<void> {
  await withSpan('startup.workspace_sync', {}, (span) =>
    nonFatal(
      '[Startup] Workspace sync failed (non-fatal):',
      () => syncWithBackend(services, span),
      'workspace_sync',
    ),
  );
  // Read only after the sync has settled, so that workspaces it has just written are loaded too.
  // One that fails to load does not keep the rest from their turn.
  for (const { rootPath } of getWorkspaces())
    await nonFatal('[Startup] Completing a workspace failed (non-fatal):', () => loadWorkspace(rootPath));
  await nonFatal(
    '[Startup] Orphaned session recovery failed (non-fatal):',
    recoverOrphanedSessions,
    'orphaned_session_recovery',
  );
  await nonFatal(
    '[Startup] Workspace path recovery failed (non-fatal):',
    repairWorkspacePaths,
    'workspace_path_recovery',
  );
}
