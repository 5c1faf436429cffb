/*
 * Joins the connect flow, the backend API and the learning chat, and carries each change on to
 * stored metadata, chats and listeners. A connect runs in the flow, which calls back into
 * `finalize` once an account is connected, while disconnect and rename go straight to the API. The
 * change at the backend has to succeed first. Recording it, refreshing chats and calling listeners
 * then go through `followUp`, which logs a failure and keeps it from the caller.
 */
import type { IntegrationConnectResolved } from '@ostral/contract/pushed-events';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { parseDisplaySlug, toDisplaySlug } from '@ostral/core/integrations/display-slug';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { markIntegrationConnected, removeIntegrationMeta } from '@ostral/shared/connectors/integration-meta';
import { ipcLog } from '@ostral/shared/logging/logger';
import { type CommandRunner, runCommand } from '@ostral/shared/process/command-runner';
import type { BackendFetch } from '../backend/backend-fetch';
import type { SessionManager } from '../sessions/session-manager';
import { type ConnectApi, createConnectApi } from './connect-api';
import { type ConnectedAccount, ConnectFlow } from './connect-flow';
import { type ConnectTiming, DEFAULT_CONNECT_TIMING } from './connect-polling';
import { ConnectedAppLearning } from './connected-app-learning';
import { resolveLocalIdentity } from './local-identity';

interface IntegrationServiceDeps {
  backendFetch: BackendFetch;
  sessionManager: Pick<
    SessionManager,
    | 'createSession'
    | 'sendMessage'
    | 'completeAuthRequest'
    | 'completeAuthRequestsBySource'
    | 'syncManagedIntegrationMutation'
  >;
  openUrl(url: string): Promise<void>;
  broadcastInvalidation(resource: 'integrations'): void;
  broadcastConnectResolved(resolution: IntegrationConnectResolved): void;
  timing?: Partial<ConnectTiming>;
  run?: CommandRunner;
}

type ConnectedListener = (workspaceId: string, slug: string) => unknown;

/** What follows from a change at the backend must not make that change look failed. */
async function followUp(what: string, work: () => unknown): Promise<void> {
  try {
    // Calling `work` inside the `try` and awaiting it catches a synchronous throw as well as a
    // rejected promise.
    await work();
  } catch (error) {
    ipcLog.warn(`${what}: ${toErrorMessage(error)}`);
  }
}

/** Connects, renames and disconnects the accounts of apps, and brings the rest of the application up to date. */
export class IntegrationService {
  readonly flow: ConnectFlow;
  private readonly api: ConnectApi;
  private readonly learning: ConnectedAppLearning;
  /**
   * Keyed by the function itself: registering the same one twice keeps a single entry under the
   * later name, and either returned function removes it.
   */
  private readonly listeners = new Map<ConnectedListener, string>();

  constructor(private readonly deps: IntegrationServiceDeps) {
    this.api = createConnectApi(deps.backendFetch);
    this.learning = new ConnectedAppLearning(deps.sessionManager);
    // The properties after the spread must stay after it, since `timing` in `deps` may be partial.
    // Given just `pollTimeoutMs`, for example, the other intervals keep their defaults.
    this.flow = new ConnectFlow({
      ...deps,
      api: this.api,
      timing: { ...DEFAULT_CONNECT_TIMING, ...deps.timing },
      resolveIdentity: (slug) => resolveLocalIdentity(slug, deps.run ?? runCommand),
      // The flow calls this before it completes the chat's card and broadcasts the ending, so the
      // follow-up work has been started by then, but not necessarily finished.
      onConnected: (account) => this.finalize(account),
    });
  }

  /** The listener is not waited for, and its failure is only logged, under `name`. */
  onConnected(name: string, listener: ConnectedListener): () => void {
    this.listeners.set(listener, name);
    return () => this.listeners.delete(listener);
  }

  async disconnect(workspaceId: string, id: string, accountIndex?: number): Promise<void> {
    // Without an index the id may itself be a display slug; if it does not parse as one, it is
    // used as the slug. A given index, 0 included, leaves the id as it is.
    const account = (accountIndex === undefined && parseDisplaySlug(id)) || { slug: id, accountIndex };
    // Awaited outside `followUp`: if the backend refuses, the caller sees the error and the local
    // record stays.
    await this.api.disconnect({ workspaceId, ...account });
    const workspace = getWorkspaceByNameOrId(workspaceId);
    // An account without an index is forgotten as number 0, the same default that `finalize`
    // records under. Without a workspace this step is skipped, but the chats are still refreshed.
    if (workspace)
      void followUp(`Failed to forget ${account.slug}`, () =>
        removeIntegrationMeta(workspace.rootPath, toDisplaySlug(account.slug, account.accountIndex ?? 0)),
      );
    this.syncSessions(workspaceId, account.slug);
  }

  async updateLabel(change: Parameters<ConnectApi['updateLabel']>[0]): Promise<void> {
    await this.api.updateLabel(change);
    this.deps.broadcastInvalidation('integrations');
  }

  /** For sign-out and quit. */
  clear(): void {
    this.flow.clear();
    this.learning.clear();
  }

  private finalize({ workspaceId, slug, accountIndex = 0, isRenewed }: ConnectedAccount): void {
    const workspace = getWorkspaceByNameOrId(workspaceId);
    // With the workspace gone there is nowhere to record the account, and the chats, listeners and
    // learning are skipped too.
    if (!workspace) return;
    const displaySlug = toDisplaySlug(slug, accountIndex);
    void followUp(`Failed to record ${slug}`, () =>
      markIntegrationConnected(workspace.rootPath, displaySlug),
    );
    this.syncSessions(workspaceId, slug);
    // Each listener has its own `followUp`, so one that fails does not keep the others from being
    // called.
    for (const [listener, name] of this.listeners)
      void followUp(`${name} failed after connecting ${slug}`, () => listener(workspaceId, slug));
    // To sign in again is no leave to read through the account once more.
    if (!isRenewed) void this.learning.kickoffConnectedAppLearning(workspace, displaySlug);
  }

  /**
   * Takes the base slug without an account index, so the session manager is told which app changed
   * but not which account.
   */
  private syncSessions(workspaceId: string, slug: string): void {
    void followUp(`Failed to refresh the chats that use ${slug}`, () =>
      this.deps.sessionManager.syncManagedIntegrationMutation(workspaceId, slug),
    );
  }
}
