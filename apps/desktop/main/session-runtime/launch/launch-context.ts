/*
 * Works out what an agent of a session starts with: its connection, its models and its environment
 * variables. The stored binding is normalised first, the connection follows from it, and
 * credentials and models follow from the connection. Credential variables and the session's own
 * identifiers are then merged into one environment, from which the credential snapshot is taken. A
 * managed sign-in that yields no token is handed on as a result type, for the caller to judge.
 */
import { getMiniModel, resolveModelOn } from '@ostral/core/llm-connections/connection-models';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { resolveSessionModelSelection } from '@ostral/core/models/model-selection';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { resolveSessionConnection } from '@ostral/shared/agent/backend-factory';
import { getDeviceId } from '@ostral/shared/config/device-id';
import { getMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { APP_VERSION } from '@ostral/shared/version';
import type { CredentialResolution } from '../../auth/auth-provider';
import { resolveDevId } from '../../telemetry/dev-id';
import type { ConnectionAuthDeps, CredentialOptions, EngineEnv } from '../auth/connection-env';
import { type AgentCredentialSnapshot, buildAgentCredentialSnapshot } from './credential-snapshot';
import { resolveSessionEnvOverrides } from './env-overrides';
import {
  type NormalizedSessionBinding,
  normalizeSessionBinding,
  type StoredBinding,
} from './normalize-session-binding';
import { buildSdkSubprocessOtelEnv } from './otel-env';

interface LaunchContextSession extends StoredBinding {
  id: string;
  workspace: { id: string };
  model?: string;
  advisorModel?: string;
}

export interface LaunchContextDeps extends ConnectionAuthDeps {
  backendUrl: string;
  isPackaged: boolean;
  /** The factory default. */
  defaultModel: string;
}

export interface SessionLaunchContext
  extends Pick<NormalizedSessionBinding, 'sessionSchemaVersion' | 'connectionBinding' | 'compatibility'> {
  /** Null when no connection exists at all. */
  connection: LlmConnection | null;
  /**
   * When this is undefined, the launch plan falls back to the factory default.
   */
  resolvedModel?: string;
  advisorModel?: string;
  /** The small model, for titles and other short completions. */
  miniModel?: string;
  envOverrides: EngineEnv;
  /**
   * Undefined when the sign-in provider was not asked, as for a connection with its own key.
   */
  managedAuthResultType?: CredentialResolution['type'];
  credentialSnapshot: AgentCredentialSnapshot;
  /**
   * Kept whole because the locking step needs `changed` to decide whether the session has to be
   * saved.
   */
  normalized: NormalizedSessionBinding;
}

/** The processes that the engine starts inherit these too. */
function sessionEnv(session: LaunchContextSession, { backendUrl, isPackaged }: LaunchContextDeps): EngineEnv {
  const userEmail = getMainTelemetryContext()['user.email'];
  // A packaged build has no developer id. In development the id becomes part of the telemetry
  // service name, so that each developer's data stays apart.
  const devId = isPackaged ? undefined : resolveDevId();
  const ids = { sessionId: session.id, workspaceId: session.workspace.id, deviceId: getDeviceId() };
  return {
    OSTRAL_APP_VERSION: APP_VERSION,
    OSTRAL_SESSION_ID: ids.sessionId,
    OSTRAL_WORKSPACE_ID: ids.workspaceId,
    ...(userEmail && { OSTRAL_USER_EMAIL: userEmail }),
    ...(devId && { OSTRAL_DEV_ID: devId }),
    ...buildSdkSubprocessOtelEnv({
      ...ids,
      backendUrl,
      userEmail,
      appVersion: APP_VERSION,
      isPackaged,
      devId,
    }),
  };
}

/** Which connection, models and environment an agent of the session gets. Changes nothing on the session. */
export async function resolveSessionLaunchContext(
  session: LaunchContextSession,
  deps: LaunchContextDeps,
  options: CredentialOptions = {},
): Promise<SessionLaunchContext> {
  const normalized = normalizeSessionBinding(session);
  const { sessionSchemaVersion, connectionBinding, compatibility } = normalized;
  const connection = resolveSessionConnection(getSelectedSessionConnectionSlug(connectionBinding));

  // The session id goes in with the dependencies because a managed connection puts it into its
  // proxy path, as in /sess/<id>.
  const credentials = await resolveSessionEnvOverrides(
    connection,
    { ...deps, sessionId: session.id },
    options,
  );
  const { managedAuthResult } = credentials;
  // The session's variables are spread last and win over a credential variable of the same name.
  // The snapshot below must be built from this merged result, since the empty values in it mark
  // which ambient credentials the engine can't see.
  const envOverrides = { ...credentials.envOverrides, ...sessionEnv(session, deps) };
  // The selection may name a model that the connection doesn't offer, so `resolveModelOn` still
  // has to map it. A session asking for claude-opus-4-7 on a connection with m-2 and m-1 and the
  // default m-1 ends up with m-1.
  const { selectionId } = resolveSessionModelSelection({
    explicitModel: session.model,
    connectionDefaultModel: connection?.defaultModel,
    factoryDefaultModel: deps.defaultModel,
  });

  return {
    sessionSchemaVersion,
    connectionBinding,
    compatibility,
    connection,
    resolvedModel: resolveModelOn(connection, selectionId),
    advisorModel: session.advisorModel,
    miniModel: connection
      ? resolveModelOn(connection, getMiniModel(connection) ?? connection.defaultModel)
      : undefined,
    envOverrides,
    managedAuthResultType: managedAuthResult?.type,
    credentialSnapshot: buildAgentCredentialSnapshot({ connection, envOverrides, managedAuthResult }),
    normalized,
  };
}
