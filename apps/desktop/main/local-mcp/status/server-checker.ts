import { localMcpEditToolsDisabled, type McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import type { LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import { combineCredentialVersions } from '@ostral/shared/local-mcp/credentials/credential-record';
import { hasAuthorizationHeader, slotLocations } from '@ostral/shared/local-mcp/secrets/credential-slots';
import { type StarterRuntime, withTodaysHelperPaths } from '../changes/materialize-starter';
import type { LocalMcpCredentialService } from '../credentials/credential-service';
import { checkConfig, DEFAULT_CHECK_TIMEOUT_MS, redactDiagnostic } from './check-config';
import { type Finding, type LocalMcpCheckTarget, statusForTarget } from './check-target';
import { classifyResolveFailure } from './classify-failure';
import { toLaunchConfig } from './launch-config';
import type { StatusCache } from './status-cache';

export interface CheckOptions {
  /** Does not reuse a recent status. */
  force?: boolean;
  timeoutMs?: number;
}

/** Asked of an engine that may run the very server already, and with it hold what only one process can. */
export type IsRunning = (key: string, launched: McpServerConfig) => Promise<boolean>;

interface CheckDeps {
  credentialService: LocalMcpCredentialService;
  cache: StatusCache;
  runtime?: StarterRuntime;
  isRunningInChat?: IsRunning;
}

export interface CheckedServer {
  status: LocalMcpServerStatus;
  config?: McpServerConfig;
  /** A chat runs it, and no other can meanwhile. */
  isInUse?: true;
}

const programChecks = new Map<string, Promise<Finding>>();

/** Joins a check of the same program that is under way: a second process may want a port that the first one holds. */
function checkOnce(...[stored, config, options]: Parameters<typeof checkConfig>): Promise<Finding> {
  if (config.type !== 'stdio') return checkConfig(stored, config, options);
  const program = JSON.stringify([stored, config]);
  const check =
    programChecks.get(program) ??
    checkConfig(stored, config, options).finally(() => programChecks.delete(program));
  programChecks.set(program, check);
  return check;
}

/** Fills in a server's credentials, checks it and stores its status. `config` is what the check ran with. */
export async function checkResolvedServer(
  { credentialService, cache, runtime = {}, isRunningInChat }: CheckDeps,
  { identity, credentialTarget, config: stored }: LocalMcpCheckTarget,
  {
    force,
    timeoutMs = DEFAULT_CHECK_TIMEOUT_MS,
    forLaunch = false,
    isRunning,
  }: CheckOptions & { forLaunch?: boolean; isRunning?: IsRunning },
): Promise<CheckedServer> {
  const record = (finding: Finding) => cache.store(statusForTarget(identity, 'manual_check', finding));
  const resolved = await credentialService.resolveConfig({
    ...credentialTarget,
    config: stored,
    requireStoredOAuthCredential: forLaunch,
  });
  if (!resolved.ok)
    return {
      status: record(classifyResolveFailure(resolved, stored, forLaunch ? 'unavailable' : 'needs_auth')),
    };

  const config = withTodaysHelperPaths(resolved.config, runtime);
  const mayWantSignIn = config.type !== 'stdio' && !hasAuthorizationHeader(config);
  // Only somebody who looks at the answer can sign in, and each try registers one more client with the vendor.
  const authProvider =
    mayWantSignIn && !forLaunch
      ? await credentialService.createOAuthProviderForServer({
          target: credentialTarget,
          serverUrl: config.url,
          configFingerprint: identity.configFingerprint,
        })
      : undefined;
  const versions = [resolved.credentialVersion, authProvider?.credentialVersion].filter(
    (version) => version !== undefined,
  );
  const credentialVersion = versions.length > 1 ? combineCredentialVersions(versions) : versions[0];

  const fresh = !force && cache.findFresh(identity, credentialVersion);
  if (fresh) return { status: { ...fresh, source: 'cache' } };

  const known = cache.findChecked(identity);
  // A hosted server can gain tools at any time, and one that is not on the list could not be withheld.
  const isListKnown =
    !localMcpEditToolsDisabled(stored) ||
    (config.type === 'stdio' && known?.tools?.length === known?.toolCount);
  const launched = toLaunchConfig(config);
  if (known && isListKnown && (await isRunning?.(identity.key, launched))) {
    const status: LocalMcpServerStatus = { ...known, source: 'cache', checkedAt: Date.now() };
    // The settings show what is stored. To a launch, what a session has reported since is better.
    return { status: forLaunch ? status : cache.store(status), config };
  }

  const inUse = (message: string): CheckedServer => {
    const { toolCount, tools } = known ?? {};
    const diagnostic = { message: `A chat is using this server. ${message}` };
    return { status: record({ status: 'connected', toolCount, tools, diagnostic }), isInUse: true };
  };
  const secrets = await credentialService.listSecretValues(credentialTarget);
  const finding = redactDiagnostic(
    await checkOnce(stored, config, { timeoutMs, authProvider }),
    stored,
    secrets,
  );
  if (finding.status === 'start_failed' && (await isRunningInChat?.(identity.key, launched)))
    return inUse('It could not be started a second time.');
  if (finding.diagnostic?.reason === 'auth_required') {
    // A launch does not learn whether the user can sign in, so it leaves that to the next check.
    if (forLaunch && mayWantSignIn) {
      if (!cache.findLatest(identity)?.diagnostic?.authUrl) cache.forget(identity);
      return { status: statusForTarget(identity, 'manual_check', finding) };
    }
    // Without a slot for a key, what the server refused is the token of an earlier sign-in.
    if (resolved.credentialVersion && slotLocations(stored).length === 0)
      finding.diagnostic.reason = 'credential_expired';
  }
  const status = record({ ...finding, credentialVersion });
  cache.keepChecked(status);
  return { status, config };
}

/** The status that a stored sign-in suggests, without contacting the server. It is not cached. */
export async function projectStoredOAuthStatus(
  credentialService: LocalMcpCredentialService,
  { identity, credentialTarget, config }: LocalMcpCheckTarget,
): Promise<LocalMcpServerStatus> {
  const resolved = await credentialService.resolveConfig({
    ...credentialTarget,
    config,
    requireStoredOAuthCredential: true,
  });
  if (!resolved.ok)
    return statusForTarget(identity, 'config', classifyResolveFailure(resolved, config, 'unavailable'));
  return statusForTarget(identity, 'config', {
    status: 'connected',
    credentialVersion: resolved.credentialVersion,
    diagnostic: { message: 'Account connection is stored in Ostral credentials.' },
  });
}
