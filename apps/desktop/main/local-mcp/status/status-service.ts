/*
 * Keeps what is known about the state of each MCP server, whether it comes from a check, from a
 * running session or from a sign-in. Checks and launch preparation share one private path, which
 * resolves the address to its current config entry and hands it to `checkResolvedServer`. The
 * recorders for session events each supply only a function that describes the finding, while a
 * common `record` does the matching, redaction and storing. Both paths write to the same
 * `StatusCache`, which the list projection reads first, before it falls back to a stored OAuth
 * sign-in.
 */
import { withDeadline } from '@ostral/core/async/with-deadline';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import type { LocalMcpServerEntry, LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import { type Failure, failure } from '@ostral/shared/local-mcp/failure';
import type { StarterRuntime } from '../changes/materialize-starter';
import type { LocalMcpCredentialService } from '../credentials/credential-service';
import type { OAuthStart } from '../oauth/oauth-sign-in';
import { findLocalMcpWorkspace, WORKSPACE_NOT_FOUND } from '../workspace';
import { authUrlDiagnostic } from './auth-url-diagnostic';
import { type ReportedTool, redactDiagnostic, snapshotTool } from './check-config';
import {
  type Finding,
  resolveCheckTarget,
  type ServerAddress,
  type ServerIdentity,
  statusForTarget,
} from './check-target';
import { classifyRuntimeFailure } from './classify-failure';
import { toLaunchConfig } from './launch-config';
import {
  type CheckedServer,
  type CheckOptions,
  checkResolvedServer,
  type IsRunning,
  projectStoredOAuthStatus,
} from './server-checker';
import { newestFirst, StatusCache } from './status-cache';

/** A token may have to be renewed first, and the list must not wait for a silent sign-in server. */
const STORED_SIGN_IN_WAIT_MS = 1000;

type WorkspaceNotFound = typeof WORKSPACE_NOT_FOUND;
/**
 * Without `observedAt` an observation counts as made at the moment it is recorded.
 */
type Observed<Fields> = ServerIdentity & Fields & { observedAt?: number };

/**
 * `ok: true` says only that the workspace exists. A caller has to narrow on `launchable` before it
 * can read `config`, since the other variant has none.
 */
type LaunchPreparation =
  | { ok: true; launchable: true; status: LocalMcpServerStatus; config: McpServerConfig }
  | { ok: true; launchable: false; status: LocalMcpServerStatus; isInUse?: true }
  | WorkspaceNotFound;

/**
 * `serverStatus` is present when the target was unavailable or a browser sign-in was started. An
 * unknown workspace, a failed start and an existing authorization come back without it.
 */
type StartOAuthResult = (OAuthStart | WorkspaceNotFound | Failure<'target_unavailable'>) & {
  serverStatus?: LocalMcpServerStatus;
};

/**
 * A failure here means that the cache was left as it was.
 */
type Recording =
  | { ok: true; updated: true; status: LocalMcpServerStatus }
  | Failure<'workspace_not_found' | 'target_unavailable' | 'stale_target'>;

/**
 * Two kinds of failure stay apart for the callers: `undefined` for an unknown workspace, and a
 * result with `ok: false` and a ready-made status for an entry that cannot be used.
 */
function resolveRuntimeTarget(address: ServerAddress) {
  const workspace = findLocalMcpWorkspace(address.workspaceId);
  return workspace && resolveCheckTarget(address, workspace);
}

export interface LocalMcpStatusOptions {
  /** Whether some chat's engine runs a server. */
  isRunningInChat?: IsRunning;
  runtime?: StarterRuntime;
}

/** The latest known status of each of the user's MCP servers, in memory. Its callers tell the pages of a change. */
export class LocalMcpStatusService {
  private readonly cache = new StatusCache();

  constructor(
    private readonly credentialService: LocalMcpCredentialService,
    private readonly options: LocalMcpStatusOptions = {},
  ) {}

  /**
   * A server that fails its check still gives `ok: true`, with the failure in `status`.
   */
  async checkServer(
    request: ServerAddress & CheckOptions,
  ): Promise<{ ok: true; status: LocalMcpServerStatus } | WorkspaceNotFound> {
    // A forced request carries no `isRunning`, so the chat callback is passed in the request only
    // when a check was not forced.
    const checked = await this.check({
      ...request,
      isRunning: request.force ? undefined : this.options.isRunningInChat,
    });
    return checked ? { ok: true, status: checked.status } : WORKSPACE_NOT_FOUND;
  }

  async prepareServerForLaunch(
    request: ServerAddress & { timeoutMs?: number; isRunning?: IsRunning },
  ): Promise<LaunchPreparation> {
    // `force` and `forLaunch` follow the spread, so no request can switch them off. Unlike in
    // `checkServer`, the caller's own `isRunning` is kept although the check is forced.
    const checked = await this.check({ ...request, force: true, forLaunch: true });
    if (!checked) return WORKSPACE_NOT_FOUND;
    const { status, config, isInUse } = checked;
    // Both conditions are needed: a check can return a status without a config, as it does for an
    // unavailable target, and then there is nothing to launch.
    return status.status === 'connected' && config
      ? { ok: true, launchable: true, status, config: toLaunchConfig(config) }
      : { ok: true, launchable: false, status, isInUse };
  }

  lastWorking(server: ServerIdentity): LocalMcpServerStatus | undefined {
    return this.cache.findChecked(server);
  }

  /**
   * Returns while the sign-in is still pending. Until something newer is recorded, such as the
   * result of `recordOAuthCompletion`, the cache holds `needs_auth` with the URL to open.
   */
  async startOAuth(request: ServerAddress): Promise<StartOAuthResult> {
    const found = resolveRuntimeTarget(request);
    if (!found) return WORKSPACE_NOT_FOUND;
    if (!found.ok) {
      const message = found.status.diagnostic?.message ?? 'MCP server is not available.';
      return { ...failure('target_unavailable', message), serverStatus: this.cache.store(found.status) };
    }
    const { identity, credentialTarget: target, config } = found;
    const started = await this.credentialService.startCustomMcpOAuth({
      target,
      config,
      configFingerprint: identity.configFingerprint,
    });
    // Neither a failed start nor an existing authorization changes the cached status.
    if (!started.ok || started.status === 'already_authorized') return started;
    const waiting = statusForTarget(identity, 'manual_check', {
      status: 'needs_auth',
      diagnostic: {
        message: 'Complete account connection in your browser.',
        reason: 'auth_required',
        authUrl: authUrlDiagnostic(started.authUrl, config, { allowExternalAuthServer: true }),
      },
    });
    return { ...started, serverStatus: this.cache.store(waiting) };
  }

  /**
   * Reported tools go through `snapshotTool`, so the cache holds its reduced form and not the
   * session's objects. A report without tools leaves `tools` undefined, which differs from an
   * empty list.
   */
  recordRuntimeStatus(
    observed: Observed<Omit<Finding, 'tools'> & { tools?: ReportedTool[] }>,
  ): Promise<Recording> {
    const { status, credentialVersion, toolCount, tools, diagnostic } = observed;
    return this.record(observed, () => ({
      status,
      credentialVersion,
      toolCount,
      tools: tools?.map(snapshotTool),
      diagnostic,
    }));
  }

  /**
   * One call says nothing about the server's other tools, so the list already known is carried
   * over into the new status.
   */
  recordRuntimeToolResult(
    observed: Observed<{ toolName?: string; result: string; isError: boolean }>,
  ): Promise<Recording> {
    const { toolName, result, isError } = observed;
    const { toolCount, tools } = this.cache.findLatest(observed) ?? {};
    // With a known count of 5, the count and its tools are kept. With no count and the tool name
    // `fail`, the list becomes that single name and still has no count. With neither, nothing is
    // added. Comparing with `undefined` lets a count of 0 pass as known.
    const listed =
      toolCount === undefined ? toolName && { tools: [{ name: toolName }] } : { toolCount, tools };
    // `listed` is spread last so that it wins over tool fields in the classified failure. An empty
    // error text is replaced before classification.
    return this.record(observed, (config) => ({
      ...(isError
        ? classifyRuntimeFailure(result || 'MCP runtime tool call failed.', config)
        : { status: 'connected', diagnostic: { message: 'Runtime tool call succeeded.' } }),
      ...listed,
    }));
  }

  /**
   * The server's own wording goes into `detail`, beneath a fixed message.
   */
  recordRuntimeElicitation(observed: Observed<{ url: string; message?: string }>): Promise<Recording> {
    return this.record(observed, (config) => ({
      status: 'needs_auth',
      diagnostic: {
        message: 'Server requested browser sign-in.',
        reason: 'auth_required',
        detail: observed.message,
        authUrl: authUrlDiagnostic(observed.url, config),
      },
    }));
  }

  recordCredentialRefreshFailure(
    observed: Observed<{ message: string; detail?: string; authUrl?: string; credentialVersion?: string }>,
  ): Promise<Recording> {
    const { message, detail, authUrl, credentialVersion } = observed;
    // The reason `credential_expired` sets this apart from a first sign-in, which uses
    // `auth_required`. An absent or empty URL leaves the `authUrl` key out altogether.
    return this.record(observed, (config) => ({
      status: 'needs_auth',
      credentialVersion,
      diagnostic: {
        message,
        reason: 'credential_expired',
        detail,
        ...(authUrl && { authUrl: authUrlDiagnostic(authUrl, config) }),
      },
    }));
  }

  recordOAuthCompletion(
    completion: ServerAddress & { credentialVersion?: string; observedAt?: number },
  ): Promise<Recording> {
    const { credentialVersion } = completion;
    // The finding names no tools, because completing a sign-in lists none.
    return this.record(completion, () => ({
      status: 'connected',
      credentialVersion,
      diagnostic: { message: 'Account connected.' },
    }));
  }

  /** One status for each row of which something is known, newest first. It checks nothing itself. */
  async getStatusProjection({
    workspaceId,
    servers,
  }: {
    workspaceId: string;
    servers: readonly LocalMcpServerEntry[];
  }): Promise<LocalMcpServerStatus[]> {
    // Rows are looked up in parallel so that their deadlines overlap: five silent sign-in servers
    // hold the list up for about 1000 ms, not 5000.
    const statuses = await Promise.all(
      servers.map((row) => {
        const identity = { ...row, workspaceId };
        const latest = this.cache.findLatest(identity);
        // Only a check sees the parameters of a tool, and a session may count no refused one.
        const { refusedTools, toolCount } = this.cache.findChecked(identity) ?? {};
        if (latest) return refusedTools ? { ...latest, refusedTools, toolCount } : latest;
        // `latest` is undefined here, so a row that is not in effect or does not use OAuth drops
        // out in the filter below.
        if (!row.effective || row.redactedConfig.authType !== 'oauth') return latest;
        const target = resolveRuntimeTarget(identity);
        if (!target?.ok) return undefined;
        return withDeadline(projectStoredOAuthStatus(this.credentialService, target), STORED_SIGN_IN_WAIT_MS);
      }),
    );
    return statuses.filter((status) => status !== undefined).sort(newestFirst);
  }

  /** After a change of a server's credentials: what is known of it holds for the old ones. */
  forget(address: ServerAddress): void {
    const target = resolveRuntimeTarget(address);
    if (target?.ok) this.cache.forget(target.identity);
  }

  clear(): void {
    this.cache.clear();
  }

  private async check(
    request: ServerAddress & CheckOptions & { forLaunch?: boolean; isRunning?: IsRunning },
  ): Promise<CheckedServer | undefined> {
    // `undefined` is reserved for an unknown workspace; both public callers turn it into
    // `WORKSPACE_NOT_FOUND`.
    const target = resolveRuntimeTarget(request);
    if (!target) return undefined;
    // The reason why an entry is unavailable is cached too, so the list can show it.
    if (!target.ok) return { status: this.cache.store(target.status) };
    return checkResolvedServer(
      { credentialService: this.credentialService, cache: this.cache, ...this.options },
      target,
      request,
    );
  }

  /** An observation of an entry that has been edited since is dropped. */
  private async record(
    observed: ServerAddress & Partial<Observed<unknown>>,
    describe: (config: McpServerConfig) => Finding,
  ): Promise<Recording> {
    const target = resolveRuntimeTarget(observed);
    if (!target) return WORKSPACE_NOT_FOUND;
    if (!target.ok)
      return failure(
        'target_unavailable',
        target.status.diagnostic?.message ?? 'MCP runtime target is unavailable',
      );
    const { identity, credentialTarget, config } = target;
    // An observation that names no path or fingerprint is taken to be about the current entry. The
    // default time is fixed before the wait for the secrets below, so it marks the arrival of the
    // event.
    const {
      path = identity.path,
      configFingerprint = identity.configFingerprint,
      observedAt = Date.now(),
    } = observed;
    // If a session started with the command `notes` and the entry now says `other`, the
    // fingerprints differ and the old session's report must not describe the new server.
    if (path !== identity.path || configFingerprint !== identity.configFingerprint)
      return failure('stale_target', 'MCP runtime observation no longer matches the current config.');
    // Error texts may repeat a credential, so the finding passes through redaction with the
    // entry's stored secrets before it is cached.
    const finding = redactDiagnostic(
      describe(config),
      config,
      await this.credentialService.listSecretValues(credentialTarget),
    );
    return {
      ok: true,
      updated: true,
      status: this.cache.store(statusForTarget(identity, 'runtime', finding, observedAt)),
    };
  }
}
