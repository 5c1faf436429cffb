/*
 * Lists the stored connections with a verdict on whether each can be used now. `findAuthError`
 * looks for stored credentials first and for a remembered rejection second, and its message
 * travels in the entry as `authError`. Connections that pass also get their models completed by
 * `hydrateModels`.
 */
import type { LlmConnection, LlmConnectionWithStatus } from '@ostral/core/llm-connections/llm-connection';
import { MINIMAX_CONNECTION_SLUG } from '@ostral/core/llm-connections/provider-presets';
import { isOfferedByBackend } from '@ostral/shared/backend/backend-offer';
import { getDefaultLlmConnection, getLlmConnections } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { describeRefusedManagedAccess } from '@ostral/shared/llm/refused-managed-access';
import { isConnectionAuthFailed } from './auth-failed';
import { hydrateModels } from './model-metadata';

/**
 * Every type other than `oauth` and `managed` is taken to work with an API key.
 */
function getMissingCredentialError({ authType }: LlmConnection): string {
  if (authType === 'oauth') return 'Authentication required. Please reconnect.';
  if (authType === 'managed') return 'Managed authentication unavailable. Sign in again.';
  return 'API key missing. Reconnect to add credentials.';
}

/** Why the connection cannot be used now; nothing when it can. */
export async function findAuthError(connection: LlmConnection): Promise<string | undefined> {
  const { slug, authType } = connection;
  // A token that has expired counts as long as it can be refreshed, which the next message does.
  if (!(await getCredentialManager().hasLlmCredentials(slug, authType)))
    return getMissingCredentialError(connection);
  // Credentials are stored at this point; what remains is whether the provider has rejected them.
  // Missing ones were reported above, even for a slug that is also marked.
  if (!isConnectionAuthFailed(slug)) return undefined;
  if (authType === 'managed') return describeRefusedManagedAccess(slug);
  return authType === 'oauth'
    ? 'Authentication expired. Please reconnect.'
    : 'API key rejected. Reconnect to update credentials.';
}

/** The second managed connection stands in every configuration, whether or not the backend has its upstream. */
function isUsable({ slug, authType }: LlmConnection): boolean {
  // Hides one combination only: this slug with managed access that the backend does not offer.
  // With another auth type the same slug is usable.
  return slug !== MINIMAX_CONNECTION_SLUG || authType !== 'managed' || isOfferedByBackend('minimax');
}

export function listConnectionsWithStatus(proxyUrl: string): Promise<LlmConnectionWithStatus[]> {
  // The default connection is listed even when `isUsable` says no, so the one in force does not
  // vanish from the list.
  const defaultSlug = getDefaultLlmConnection();
  // The connections are checked side by side but keep their stored order. A single rejection fails
  // the whole list.
  return Promise.all(
    getLlmConnections()
      .filter((connection) => connection.slug === defaultSlug || isUsable(connection))
      .map(async (connection) => {
        const isDefault = connection.slug === defaultSlug;
        const authError = await findAuthError(connection);
        // Leaves with the models as stored, so `hydrateModels` is not called for a connection that
        // cannot authenticate.
        if (authError) return { ...connection, isAuthenticated: false, authError, isDefault };
        return {
          ...connection,
          models: await hydrateModels(connection, proxyUrl),
          isAuthenticated: true,
          isDefault,
        };
      }),
  );
}
