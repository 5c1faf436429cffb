import type { Span } from '@opentelemetry/api';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { ensureBackendWorkspacesLocal } from '@ostral/shared/config/workspace-sync';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { mainLog } from '@ostral/shared/logging/logger';
import { setMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { loadWorkspace } from '@ostral/shared/workspaces/workspace-folders';
import { fetchBackendWorkspaces, findOrgId } from '../../backend/backend-workspaces';
import { recoverOrphanedSessions, repairWorkspacePaths } from '../../workspace/startup-repairs';
import { nonFatal } from '../non-fatal';
import type { Services } from '../services';

/** No window is open yet, so a backend that does not answer must not be waited for. */
const WORKSPACE_FETCH_LIMIT_MS = 5000;

async function syncWithBackend(
  { authProvider, backendFetch, announcementPoller, teamMemorySync, writingStyleSync }: Services,
  span: Span,
): Promise<void> {
  const status = await authProvider.getStatus();
  span.setAttribute('auth.status', status.type);
  if (status.type !== 'active') return;
  setMainTelemetryContext({ userEmail: status.userEmail });
  announcementPoller.start();

  const listing = await withDeadline(fetchBackendWorkspaces(backendFetch), WORKSPACE_FETCH_LIMIT_MS);
  if (!listing) throw new Error('The backend did not answer in time');
  if (!listing.ok) return;
  const { workspaces } = listing;
  if (workspaces.length === 0) {
    mainLog.warn('[Startup] Backend returned 0 workspaces — skipping sync to avoid data loss');
    return;
  }
  ensureBackendWorkspacesLocal(workspaces);
  span.setAttribute('workspace.count', workspaces.length);
  mainLog.info(`[Startup] Synced ${workspaces.length} workspace(s) from backend`);
  const orgId = findOrgId(workspaces);
  if (orgId)
    void nonFatal('[Startup] Team memory sync start failed (non-fatal):', () => teamMemorySync.start(orgId));
  void nonFatal('[Startup] Writing-style sync start failed (non-fatal):', () => writingStyleSync.start());
}

export async function prepareWorkspaces(services: Services): Promise<void> {
  await withSpan('startup.workspace_sync', {}, (span) =>
    nonFatal(
      '[Startup] Workspace sync failed (non-fatal):',
      () => syncWithBackend(services, span),
      'workspace_sync',
    ),
  );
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
