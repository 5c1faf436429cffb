/*
 * Prepares everything a session's agent needs, either as a preview or for a real launch. Both
 * resolve the launch context, stop if a managed sign-in gave no token, and describe the result in
 * the same way. The real launch also locks the session to its connection, stores the environment
 * and credential snapshot on it, and settles its working folder in between. That order matters,
 * because the description reads the session as those steps leave it.
 */
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { isSessionConnectionBound } from '@ostral/core/sessions/session-binding';
import type { SessionInstance } from '../../sessions/session-instance';
import { buildOAuthTokenRefreshCallback, type TokenRefresh } from '../auth/token-refresh';
import type { SessionRuntimeBinding } from '../local/runtime-binding';
import { ensureLocalClaudeSdkCwdBinding, workInChosenFolder } from '../local/sdk-cwd-integrity';
import {
  createLocalClaudeSdkSessionIdCallbacks,
  type SdkSessionIdCallbacks,
} from '../local/sdk-session-id-callbacks';
import {
  type LaunchContextDeps,
  resolveSessionLaunchContext,
  type SessionLaunchContext,
} from './launch-context';
import {
  buildSessionRuntimeLaunchPlan,
  type LaunchPlanDefaults,
  type SessionRuntimeLaunchPlan,
} from './launch-plan';
import type { InitialSessionRuntimePolicy } from './runtime-policy';

interface LaunchRequest {
  forceCredentialRefresh?: boolean;
  /**
   * Supplies the extra prompt sections and the tools to block beyond those of the workspace.
   */
  runtimePolicy: InitialSessionRuntimePolicy;
}

interface LaunchServices extends LaunchContextDeps, LaunchPlanDefaults {
  persistSession(session: SessionInstance): void;
  flushSession(sessionId: string): Promise<void>;
  beforeSessionIdChange?(nextSdkSessionId?: string): void;
}

export interface SessionRuntimeLaunch {
  connection?: LlmConnection;
  launchContext: SessionLaunchContext;
  runtimeBinding: SessionRuntimeBinding;
  launchPlan: SessionRuntimeLaunchPlan;
  sdkSessionIdCallbacks: SdkSessionIdCallbacks;
  oauthTokenRefresh?: TokenRefresh;
}

/** The error's name is the code that the turn fails with. */
function createManagedAuthLaunchError(resultType: SessionLaunchContext['managedAuthResultType']): Error {
  // Any result but a failed refresh counts as unavailable, including undefined, when there is no
  // answer at all.
  const [name, message] =
    resultType === 'refresh_failed'
      ? ['managed_auth_refresh_failed', 'Managed authentication refresh failed before chat start']
      : ['managed_auth_unavailable', 'Managed authentication is unavailable for this session'];
  return Object.assign(new Error(message), { name });
}

/**
 * Gives the binding that a launch leads to, without setting it, so that a preview and a real
 * launch agree. An inherited session whose default is minimax becomes bound to minimax. With no
 * connection there is nothing to bind to, and the normalised binding stays.
 */
function lockedBinding({
  connection,
  connectionBinding,
}: SessionLaunchContext): SessionInstance['connectionBinding'] {
  return connection ? { kind: 'bound', slug: connection.slug } : connectionBinding;
}

/** From its first launch on, a session stays on its connection when the default changes. */
function lockToConnection(
  session: SessionInstance,
  context: SessionLaunchContext,
  { log, persistSession }: LaunchServices,
): void {
  const { connection, connectionBinding, normalized } = context;
  session.sessionSchemaVersion = context.sessionSchemaVersion;
  session.connectionBinding = lockedBinding(context);
  // This must test the binding from the context, as the session's own has just been overwritten. A
  // session that was already bound and needed no repair is not saved again, so later launches
  // normally skip this block.
  if (normalized.changed || !isSessionConnectionBound(connectionBinding)) {
    log.info(
      `Locked session ${session.id} to connection "${connection?.slug ?? 'none'}" (${session.connectionBinding.kind})`,
    );
    persistSession(session);
  }
  if (connection)
    log.info(
      `Using LLM connection "${connection.slug}" (${connection.providerType}) for session ${session.id}`,
    );
  else log.warn(`No LLM connection found for session ${session.id}, using the default anthropic provider`);
}

function describeLaunch(
  session: SessionInstance,
  launchContext: SessionLaunchContext,
  { runtimePolicy }: LaunchRequest,
  services: LaunchServices,
): SessionRuntimeLaunch {
  const { connection } = launchContext;
  // The plan takes its connection from the binding, so it gets a copy that is already locked. A
  // preview thereby shows the future binding without setting it. The copy is shallow, and the
  // callbacks below receive the session itself.
  const locked = { ...session, connectionBinding: lockedBinding(launchContext) };
  return {
    connection: connection ?? undefined,
    launchContext,
    runtimeBinding: session.runtimeBinding,
    launchPlan: buildSessionRuntimeLaunchPlan(locked, launchContext, runtimePolicy, services),
    sdkSessionIdCallbacks: createLocalClaudeSdkSessionIdCallbacks(session, services),
    oauthTokenRefresh: buildOAuthTokenRefreshCallback(connection, services.authProvider),
  };
}

async function resolveSignedInContext(
  session: SessionInstance,
  request: LaunchRequest,
  services: LaunchServices,
): Promise<SessionLaunchContext> {
  const launchContext = await resolveSessionLaunchContext(session, services, {
    forceRefresh: request.forceCredentialRefresh,
  });
  const { connection, managedAuthResultType } = launchContext;
  // Other auth types never ask the sign-in provider and have no result type, so the check has to
  // be confined to managed connections.
  if (connection?.authType === 'managed' && managedAuthResultType !== 'resolved')
    throw createManagedAuthLaunchError(managedAuthResultType);
  return launchContext;
}

/** The launch that the session would get now. It stays untouched, and free to change its connection. */
export async function previewSessionRuntimeLaunch(
  session: SessionInstance,
  request: LaunchRequest,
  services: LaunchServices,
): Promise<SessionRuntimeLaunch> {
  // No lock, environment or folder step runs here, so the plan shows the SDK session and folder as
  // they stand. Credentials are still resolved as for a real launch, including a forced refresh.
  return describeLaunch(session, await resolveSignedInContext(session, request, services), request, services);
}

/** Everything that comes before the creation of a session's agent. A missing sign-in leaves the session untouched. */
export async function prepareSessionRuntimeLaunch(
  session: SessionInstance,
  request: LaunchRequest,
  services: LaunchServices,
): Promise<SessionRuntimeLaunch> {
  // This has to come before the first assignment to the session, because it throws when the
  // sign-in is missing.
  const launchContext = await resolveSignedInContext(session, request, services);
  // From here on the session is changed. If a later step fails, it stays locked to this
  // connection.
  lockToConnection(session, launchContext, services);
  session.envOverrides = launchContext.envOverrides;
  // Kept so that a later send can tell whether the running engine's credential is about to run
  // out.
  session.agentCredentialSnapshot = launchContext.credentialSnapshot;
  // Both folder steps must be finished before the launch is described, since the plan copies the
  // SDK session id and the folders from the session.
  await ensureLocalClaudeSdkCwdBinding(session, services);
  await workInChosenFolder(session);

  const launch = describeLaunch(session, launchContext, request, services);
  const { blockedToolNames } = launch.launchPlan;
  if (blockedToolNames.length > 0)
    services.log.info(
      `[permissions] blocked tools for session ${session.id}: ${blockedToolNames.join(', ')}`,
    );
  return launch;
}
