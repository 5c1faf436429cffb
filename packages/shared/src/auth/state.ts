/*
 * Reports how the default LLM connection is authenticated and which setup steps remain.
 * getAuthState reads the connection, its credentials and the default workspace anew at each call,
 * and getSetupNeeds derives the open steps from that result without reading anything itself. The
 * health check looks up the same default connection through the shared helper.
 */
import type { CredentialHealthStatus } from '@ostral/core/account/credential-health';
import type { Workspace } from '@ostral/core/config/stored-config';
import { authTypeToCredentialStorageType } from '@ostral/core/llm-connections/auth-types';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getDefaultLlmConnection, getLlmConnection } from '../config/llm-connections';
import { getDefaultWorkspace } from '../config/workspaces';
import { getCredentialManager } from '../credentials/manager';

interface AuthState {
  /** How the default LLM connection is paid for. */
  billing: {
    type: 'api_key' | 'oauth_token' | null;
    hasCredentials: boolean;
    /**
     * This is the secret itself, as is claudeOAuthToken, so keep an AuthState out of logs.
     */
    apiKey: string | null;
    claudeOAuthToken: string | null;
  };
  workspace: { hasWorkspace: boolean; active: Workspace | null };
}

interface SetupNeeds {
  needsBillingConfig: boolean;
  needsCredentials: boolean;
  isFullyConfigured: boolean;
}

function readDefaultConnection(): LlmConnection | null {
  const slug = getDefaultLlmConnection();
  return slug ? getLlmConnection(slug) : null;
}

async function readBilling(connection: LlmConnection | null): Promise<AuthState['billing']> {
  if (!connection) return { type: null, hasCredentials: false, apiKey: null, claudeOAuthToken: null };
  const { slug, authType, baseUrl } = connection;
  const manager = getCredentialManager();
  const stored = authTypeToCredentialStorageType(authType);
  // An API key connection with a base URL counts as having credentials even when no key is stored,
  // because such a server may need none. The credential store is then not asked, and apiKey may
  // still be null.
  const isKeylessEndpoint = stored === 'api_key' && Boolean(baseUrl);
  return {
    type: authType === 'managed' ? 'api_key' : stored,
    hasCredentials: isKeylessEndpoint || (await manager.hasLlmCredentials(slug, authType)),
    apiKey: stored === 'api_key' ? await manager.getLlmApiKey(slug) : null,
    claudeOAuthToken:
      stored === 'oauth_token' ? (await manager.getLlmOAuth(slug))?.accessToken || null : null,
  };
}

export async function getAuthState(): Promise<AuthState> {
  const active = getDefaultWorkspace();
  return {
    billing: await readBilling(readDefaultConnection()),
    workspace: { hasWorkspace: active !== null, active },
  };
}

/**
 * Only billing counts, so a missing workspace does not prevent isFullyConfigured. At most one need
 * is true: with type null, needsCredentials stays false although hasCredentials is false too.
 */
export function getSetupNeeds({ billing }: AuthState): SetupNeeds {
  const needsBillingConfig = billing.type === null;
  const needsCredentials = !needsBillingConfig && !billing.hasCredentials;
  return {
    needsBillingConfig,
    needsCredentials,
    isFullyConfigured: !needsBillingConfig && !needsCredentials,
  };
}

/** The health of the credential store, and whether it holds what the default connection needs. */
export function checkCredentialHealth(): Promise<CredentialHealthStatus> {
  // The lookup is passed as a function, so the connection is read when checkHealth calls it, not
  // before.
  return getCredentialManager().checkHealth(readDefaultConnection);
}
