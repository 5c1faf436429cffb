/*
 * Moves the application from one account to the next. The new credentials are stored first, then
 * what belonged to the previous user is stopped or cleared, then the workspaces are synced and the
 * background services started, and the new status is broadcast last. The steps that may fail
 * without harm run through attempt, which logs the error and lets the next step go on. The
 * workspace sync can also be run on its own.
 */
import { trace } from '@opentelemetry/api';
import { setConfigValue } from '@ostral/shared/config/config-file';
import { getLlmConnections } from '@ostral/shared/config/llm-connections';
import { updatePreferences } from '@ostral/shared/config/preferences';
import { ensureBackendWorkspacesLocal } from '@ostral/shared/config/workspace-sync';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { sessionLog } from '@ostral/shared/logging/logger';
import { setMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { jsonRequest } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';
import { type BackendWorkspace, fetchBackendWorkspaces, findOrgId } from '../backend/backend-workspaces';
import { clearConnectionAuthFailed } from '../llm/auth-failed';
import type { AccountServices } from './account-services';

export interface AuthenticatedSessionArgs {
  accessToken: string;
  refreshToken: string;
  email: string;
  name?: string;
  ipHash?: string;
  authMethod: string;
}

const LOGIN_SYNC_INVALIDATION_RESOURCES = [
  'workspaces',
  'skills',
  'integrations',
  'labels',
  'views',
  'automations',
  'localMcpConfig',
  'projects',
  'tasks',
  'taskListItems',
  'taskLabels',
  'reviewItems',
  'scheduledDispatches',
  'taskSweepSummary',
  'actionCards',
  'awaitedReplies',
  'sessions',
  'llmConnections',
] as const;

/** Runs a step whose failure must not fail the sign-in. */
async function attempt(failure: string, step: () => unknown): Promise<void> {
  try {
    // The await matters: without it a rejected promise from an async step would escape the catch.
    await step();
  } catch (error) {
    sessionLog.warn(`[Auth] ${failure}: `, error);
  }
}

async function reportTimezone(backendFetch: BackendFetch): Promise<void> {
  const timezone = Intl.DateTimeFormat().resolvedOptions().timeZone;
  if (!timezone) return;
  const response = await backendFetch('/api/v1/me/timezone', jsonRequest('PUT', { timezone }));
  // An HTTP error still resolves, so attempt would not notice it and the status has to be checked
  // here.
  if (!response.ok) sessionLog.warn(`[Auth] Timezone sync failed: ${response.status}`);
}

async function adoptWorkspaces(services: AccountServices, workspaces: BackendWorkspace[]): Promise<void> {
  // Has to be read before the local list is brought in line, as the comparison below needs the ids
  // from both sides of that step.
  const previousIds = getWorkspaces().map((workspace) => workspace.id);
  ensureBackendWorkspacesLocal(workspaces);
  const ids = getWorkspaces().map((workspace) => workspace.id);
  // What is no longer listed belongs to the previous account, and the next start must not take its chats for orphans.
  if (previousIds.some((id) => !ids.includes(id))) setConfigValue('orphanedSessionsRecovered', true);
  // Sessions and window contexts are put right before the broadcast, so that a window which
  // refetches on it meets the new state. Without any workspace the fallback for the windows is
  // null.
  await services.sessionManager.reloadSessions();
  services.workspaceContextController.reconcileInvalidWindowContexts(new Set(ids), ids[0] ?? null);
  for (const resource of LOGIN_SYNC_INVALIDATION_RESOURCES) services.broadcastInvalidation(resource);
  trace.getActiveSpan()?.setAttribute('workspace.sync.count', workspaces.length);
  sessionLog.info(`[Auth] Synced ${workspaces.length} workspace(s) from backend`);
}

/** Brings the local workspaces in line with the backend's. Never fails. */
export function syncWorkspacesAfterManagedLogin(services: AccountServices): Promise<void> {
  return attempt('Workspace sync failed (non-fatal)', async () => {
    // Comes before the request, so that the caches of the previous user go even when the backend
    // cannot be reached.
    services.sessionManager.invalidateUserScopedCaches();
    const listing = await fetchBackendWorkspaces(services.backendFetch);
    if (listing.ok) return adoptWorkspaces(services, listing.workspaces);
    // A refused listing leaves the local workspaces as they are, since an HTTP error does not mean
    // that the account has none.
    trace.getActiveSpan()?.setAttribute('workspace.sync.error', `HTTP ${listing.status}`);
    sessionLog.warn(`[Auth] Workspace sync failed: ${listing.status}`);
  });
}

async function startTeamMemory({ backendFetch, teamMemorySync }: AccountServices): Promise<void> {
  if (!teamMemorySync) return;
  const listing = await fetchBackendWorkspaces(backendFetch);
  // False after a failed listing and falsy when no organisation is found. In both cases the sync
  // stays stopped.
  const orgId = listing.ok && findOrgId(listing.workspaces);
  if (orgId) await teamMemorySync.start(orgId);
}

/**
 * Turns fresh tokens into a working application, and only then tells the windows. Fails only when the
 * tokens cannot be stored.
 */
export async function completeAuthenticatedSession(
  services: AccountServices,
  signIn: AuthenticatedSessionArgs,
): Promise<void> {
  const { authProvider, analytics } = services;
  const { accessToken, refreshToken, email, name } = signIn;
  // Stands outside attempt, so a rejection ends the sign-in here, before the syncs of the previous
  // user are stopped.
  await authProvider.storeCredentials({ jwt: accessToken, refreshToken, email });
  // After an expired sign-in both still hold what the previous user could see.
  services.teamMemorySync?.stop();
  services.writingStyleSync?.stop();
  for (const { slug, authType } of getLlmConnections()) {
    // Connections of another type do not depend on this sign-in, so their failure marks and agents
    // stay.
    if (authType !== 'managed') continue;
    // Whatever was refused, it was refused under the previous sign-in, whose token its agents keep.
    clearConnectionAuthFailed(slug);
    services.sessionManager.invalidateAgentsForConnection(slug, 'signed_in');
  }
  setMainTelemetryContext({ userEmail: email });
  if (name) await attempt('Failed to persist name to preferences', () => updatePreferences({ name }));
  // Not awaited, so that a slow request cannot hold up the sign-in. A failure is still caught
  // inside attempt.
  void attempt('Timezone sync error', () => reportTimezone(services.backendFetch));
  await attempt('Failed to identify the user', () => {
    analytics?.setAuthenticatedUserFromJwt(accessToken);
    analytics?.identifyUser(name ?? '', email, signIn.ipHash, signIn.authMethod);
  });
  await syncWorkspacesAfterManagedLogin(services);
  await attempt('Team memory sync start after login failed (non-fatal)', () => startTeamMemory(services));
  await attempt('Writing-style sync start after login failed (non-fatal)', () =>
    services.writingStyleSync?.start(),
  );
  await attempt('Announcement poller start after login failed (non-fatal)', () =>
    services.announcementPoller?.start(),
  );
  // Must stay last: windows that hear of the sign-in can then find the workspaces already synced.
  await authProvider.broadcastAuthStatus();
}
