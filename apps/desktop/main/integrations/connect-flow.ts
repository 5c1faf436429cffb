import { fail, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { IntegrationConnectResolved } from '@ostral/contract/pushed-events';
import type { ConnectIntegrationParams, ConnectIntegrationResult } from '@ostral/contract/rpc/integrations';
import { readDisplaySlug, toDisplaySlug } from '@ostral/core/integrations/display-slug';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { ipcLog } from '@ostral/shared/logging/logger';
import type { SessionManager } from '../sessions/session-manager';
import { type AccountIdentity, BackendConnectError, type ConnectApi } from './connect-api';
import {
  classifyBackendConnectError,
  mapBackendConnectError,
  TRANSIENT_CONNECT_FAILURE,
} from './connect-failure';
import { type ConnectTiming, pollConnect, watchForLateConnect } from './connect-polling';

/** The backend may still complete a request with this prefix after it was cancelled. */
const LATE_COMPLETING_REQUEST = 'wsrc_';

type Ending = IntegrationConnectResolved['status'];

export interface ConnectedAccount {
  workspaceId: string;
  slug: string;
  accountIndex?: number;
  /** The user has signed in again to an account that was there. */
  isRenewed: boolean;
}

interface ConnectFlowDeps {
  api: ConnectApi;
  timing: ConnectTiming;
  sessionManager: Pick<SessionManager, 'completeAuthRequest' | 'completeAuthRequestsBySource'>;
  resolveIdentity(slug: string): Promise<AccountIdentity | null>;
  openUrl(url: string): Promise<void>;
  onConnected(account: ConnectedAccount): void;
  broadcastInvalidation(resource: 'integrations'): void;
  broadcastConnectResolved(resolution: IntegrationConnectResolved): void;
}

/** Each workspace has its own. `id` is as it was requested. */
interface PendingConnect extends Pick<ConnectIntegrationParams, 'workspaceId' | 'id' | 'sessionContext'> {
  /** The base slug. */
  integrationId: string;
  /** The account that is to be renewed. Without one, an account is added. */
  reconnectId?: string;
  /** Aborted when the attempt has ended, so that whatever the backend answers later is dropped. */
  active: AbortController;
  /** Settles once the backend has answered the request, and taken it back if it was cancelled meanwhile. */
  started: Promise<unknown>;
  sourceId?: string;
  /** Known once the sign-in page has been opened. */
  requestId?: string;
  signInUrl?: string;
}

/** Takes each attempt to connect an app from the request to its one resolution. Nothing outlives the process. */
export class ConnectFlow {
  private readonly attempts = new Set<PendingConnect>();
  private readonly cooldownUntil = new Map<string, number>();
  /** By workspace and app: settles once nothing is left of the latest attempt that was cancelled during its request. */
  private readonly takenBack = new Map<string, Promise<unknown>>();
  /** By source id. */
  private readonly passiveWatchers = new Map<string | undefined, AbortController>();

  constructor(private readonly deps: ConnectFlowDeps) {}

  async connect(params: ConnectIntegrationParams): Promise<IpcResponse<ConnectIntegrationResult>> {
    const { id, workspaceId, sessionContext, sourceId: reconnectId } = params;
    const workspace = getWorkspaceByNameOrId(workspaceId);
    if (!workspace) return fail('resource_not_found', `Workspace not found: ${workspaceId}`);
    const running = this.attemptsIn(workspace.id).find((attempt) => attempt.id === id);
    if (running && running.reconnectId !== reconnectId) {
      // Its page is for another account. The user may have given it up, or may still finish it.
      this.retirePendingConnect(running);
      if (running.requestId) void this.startPassiveWatch(running, running.requestId);
    } else if (running) {
      // Whoever asks again has lost sight of the page.
      if (running.signInUrl) await this.deps.openUrl(running.signInUrl);
      return ok({ status: 'pending', id });
    }
    if ((this.cooldownUntil.get(id) ?? 0) > Date.now()) return TRANSIENT_CONNECT_FAILURE;
    this.cooldownUntil.delete(id);

    const attempt: PendingConnect = {
      id,
      integrationId: readDisplaySlug(id).slug,
      workspaceId: workspace.id,
      sessionContext,
      reconnectId,
      active: new AbortController(),
      started: Promise.resolve(),
    };
    this.attempts.add(attempt);
    try {
      const starting = this.start(attempt);
      attempt.started = starting.catch(() => {});
      return await starting;
    } catch (error) {
      // Whoever cancelled has moved on, and would take this for the failure of their next attempt.
      if (attempt.active.signal.aborted) return ok({ status: 'pending', id });
      this.retirePendingConnect(attempt);
      if (!(error instanceof BackendConnectError)) throw error;
      const { status, code, detail } = error;
      const classification = classifyBackendConnectError(error);
      ipcLog.warn('integration connect failed', {
        slug: attempt.integrationId,
        status,
        code,
        detail,
        classification,
      });
      if (classification === 'transient')
        this.cooldownUntil.set(id, Date.now() + this.deps.timing.transientCooldownMs);
      return mapBackendConnectError(error);
    }
  }

  async cancel(workspaceId: string, integrationId: string): Promise<void> {
    const running = this.attemptsIn(workspaceId);
    const attempt =
      running.find(({ id }) => id === integrationId) ??
      running.find((candidate) => candidate.integrationId === integrationId);
    if (attempt) await this.giveUp(attempt, 'cancelled');
  }

  /** Forgets everything without telling the backend, the chats or the windows. */
  clear(): void {
    for (const attempt of this.attempts) this.retirePendingConnect(attempt);
    for (const watcher of this.passiveWatchers.values()) watcher.abort();
    this.passiveWatchers.clear();
    this.cooldownUntil.clear();
  }

  private attemptsIn(workspaceId: string): PendingConnect[] {
    return [...this.attempts].filter((attempt) => attempt.workspaceId === workspaceId);
  }

  private async start(attempt: PendingConnect): Promise<IpcResponse<ConnectIntegrationResult>> {
    const { api, resolveIdentity, openUrl } = this.deps;
    const { integrationId: slug, workspaceId, active, reconnectId } = attempt;
    // Its account would be taken away with that of the attempt before.
    await this.takenBack.get(workspaceId + slug);
    const { status, sourceId, requestId, redirectUrl, accountIndex, isRenewed } = await api.start({
      slug,
      workspaceId,
      ...(await resolveIdentity(slug)),
      sourceId: reconnectId,
    });
    attempt.sourceId = sourceId;
    if (status === 'connected' && active.signal.aborted) {
      // Nobody reads on in an account that its user has just refused.
      if (isRenewed === false) await api.disconnect({ workspaceId, slug, accountIndex });
      return ok({ status: 'pending', id: slug, sourceId });
    }
    if (status === 'connected') {
      await this.succeed(attempt, accountIndex, isRenewed);
      return ok({ status, id: slug, sourceId });
    }
    if (!requestId || !redirectUrl?.startsWith('https://')) {
      this.retirePendingConnect(attempt);
      return fail('internal', 'Unexpected redirect URL scheme');
    }
    attempt.requestId = requestId;
    if (active.signal.aborted) {
      // Cancelled while the backend was still answering: the user no longer expects a sign-in page.
      await this.cancelAtBackend(attempt, requestId);
    } else {
      await openUrl(redirectUrl);
      attempt.signInUrl = redirectUrl;
      void this.follow(attempt, requestId);
    }
    return ok({ status: 'pending', id: slug, sourceId });
  }

  private async follow(attempt: PendingConnect, requestId: string): Promise<void> {
    const { integrationId, active } = attempt;
    const { status, accountIndex } = await pollConnect({
      ...this.deps,
      integrationId,
      requestId,
      signal: active.signal,
    });
    if (active.signal.aborted) return;
    await (status === 'connected' ? this.succeed(attempt, accountIndex) : this.giveUp(attempt, status));
  }

  private async startPassiveWatch(attempt: PendingConnect, requestId: string): Promise<void> {
    const { integrationId, sourceId } = attempt;
    if (!requestId.startsWith(LATE_COMPLETING_REQUEST) || this.passiveWatchers.has(sourceId)) return;
    const watcher = new AbortController();
    this.passiveWatchers.set(sourceId, watcher);
    const outcome = await watchForLateConnect({
      ...this.deps,
      integrationId,
      requestId,
      signal: watcher.signal,
    });
    if (watcher.signal.aborted) return;
    this.passiveWatchers.delete(sourceId);
    if (outcome.status !== 'connected') return;
    await this.succeed(attempt, outcome.accountIndex);
    ipcLog.info(`passive watch activated late: ${integrationId} → connected`);
  }

  private async succeed(
    attempt: PendingConnect,
    accountIndex?: number,
    isRenewed = attempt.reconnectId !== undefined,
  ): Promise<void> {
    this.retirePendingConnect(attempt);
    const { workspaceId, integrationId: slug } = attempt;
    this.deps.onConnected({ workspaceId, slug, accountIndex, isRenewed });
    await this.resolve(attempt, 'connected', accountIndex);
  }

  private async giveUp(attempt: PendingConnect, ending: Exclude<Ending, 'connected'>): Promise<void> {
    const { requestId, started, workspaceId, integrationId } = attempt;
    this.retirePendingConnect(attempt);
    if (!requestId) this.takenBack.set(workspaceId + integrationId, started);
    await (requestId ? this.cancelAtBackend(attempt, requestId) : started);
    this.deps.broadcastInvalidation('integrations');
    if (requestId && ending !== 'failed') void this.startPassiveWatch(attempt, requestId);
    await this.resolve(attempt, ending);
  }

  private cancelAtBackend({ integrationId }: PendingConnect, requestId: string): Promise<void> {
    return this.deps.api
      .cancel(requestId)
      .catch((error: unknown) =>
        ipcLog.warn(`Failed to cancel backend connect for ${integrationId}:`, error),
      );
  }

  private async resolve(
    { integrationId, workspaceId, sourceId, sessionContext }: PendingConnect,
    status: Ending,
    accountIndex = 0,
  ): Promise<void> {
    const { sessionManager } = this.deps;
    // A chat's card stays open after any other ending: its user can try again, or refuse it.
    if (sessionContext && status === 'connected') {
      const { sessionId, authRequestId: requestId } = sessionContext;
      await sessionManager
        .completeAuthRequest(sessionId, { requestId, sourceSlug: integrationId, success: true })
        .catch((error: unknown) =>
          ipcLog.warn(`Failed to complete the auth request for ${integrationId}:`, error),
        );
    }
    // A card may have asked for the app, or for this one of its accounts.
    const answered = new Set([integrationId, toDisplaySlug(integrationId, accountIndex)]);
    for (const slug of status === 'connected' ? answered : [])
      await sessionManager
        .completeAuthRequestsBySource(workspaceId, slug)
        .catch((error: unknown) => ipcLog.warn(`Failed to close the cards of ${integrationId}:`, error));
    this.deps.broadcastConnectResolved({ workspaceId, integrationId, status, sourceId });
    ipcLog.info(`integration connect resolved: ${integrationId} → ${status}`);
  }

  private retirePendingConnect(attempt: PendingConnect): void {
    attempt.active.abort();
    this.attempts.delete(attempt);
    this.passiveWatchers.get(attempt.sourceId)?.abort();
    this.passiveWatchers.delete(attempt.sourceId);
  }
}
