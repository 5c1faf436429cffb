/*
 * Serves the stored connections and keeps running chats in step with them. A change is stored
 * first, then the sessions are told, and the broadcast comes last; only deletion moves the chats
 * away beforehand. Parameters are parsed before `answer` is called, so a `ZodError` rejects the
 * handler itself and is turned into `input_invalid` by the router.
 */
import type { LlmConnectionsResource } from '@ostral/contract/resources/llm-connections';
import {
  addLlmConnection,
  deleteLlmConnection,
  getDefaultLlmConnection,
  getLlmConnection,
  updateLlmConnection,
} from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { ipcLog } from '@ostral/shared/logging/logger';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { Refusal } from '../ipc/refusal';
import { adoptConnection } from './adopt-connection';
import { clearConnectionAuthFailed, onConnectionAuthFailedChange } from './auth-failed';
import { createParams, slugParams, updateParams } from './connection-params';
import { listConnectionsWithStatus } from './connection-status';
import type { LlmDeps } from './llm-deps';
import { invalidateNativeAnthropicModelsHydration } from './model-metadata';

/** A chat's agent follows these without a new engine, whose start would end its background tasks. */
const FOLLOWED_LIVE = new Set(['name', 'defaultModel', 'lastUsedAt']);

export function createLlmConnectionsHandler({
  sessionManager,
  proxyUrl,
  broadcastInvalidation,
}: LlmDeps): ResourceHandlers<LlmConnectionsResource> {
  const announceChange = () => broadcastInvalidation('llmConnections');
  // The resource is served until the process ends, and so is this subscription.
  onConnectionAuthFailedChange(announceChange);

  return {
    list: () => answer('Failed to load LLM connections', 'retry', () => listConnectionsWithStatus(proxyUrl)),

    get: async (params) => {
      const { slug } = slugParams.parse(params);
      return answer('Failed to get LLM connection', 'final', () => getLlmConnection(slug));
    },

    create: async (params) => {
      const connection = createParams.parse(params);
      return answer('Failed to create LLM connection', 'final', () => {
        // A taken slug is the caller's mistake and is refused as such. If adding fails after this
        // check, it counts as an unexpected error.
        if (getLlmConnection(connection.slug))
          throw new Refusal('input_invalid', 'Connection with this slug already exists');
        if (!addLlmConnection(connection)) throw new Error('Failed to add LLM connection');
        ipcLog.info(`llmConnections.create: Created connection: ${connection.slug}`);
        announceChange();
        return null;
      });
    },

    update: async (params) => {
      // The slug only says which connection is meant; the remaining fields are the change,
      // including those set to `null`.
      const { slug, ...updates } = updateParams.parse(params);
      return answer('Failed to update LLM connection', 'final', async () => {
        // Nothing after this line runs for an update that was not stored.
        if (!updateLlmConnection(slug, updates))
          throw new Refusal('resource_not_found', 'Failed to update connection');
        ipcLog.info(`llmConnections.update: Updated connection: ${slug}`);
        // Models fetched earlier are forgotten, so the next list fetches them again.
        invalidateNativeAnthropicModelsHydration(slug);
        // Called without a slug, which stands for the default connection. A rejected key does not
        // stop the update, because `adoptConnection` swallows it.
        if (slug === getDefaultLlmConnection()) await adoptConnection({ sessionManager });
        // One field outside the set is enough: `{ name, defaultModel }` leaves the agents alone,
        // `{ models: ['b'] }` invalidates them. The presence of a field counts, not whether its
        // value differs.
        if (Object.keys(updates).some((field) => !FOLLOWED_LIVE.has(field)))
          await sessionManager.invalidateAgentsForConnection(slug, 'llm_connection_update');
        announceChange();
        return null;
      });
    },

    delete: async (params) => {
      const { slug } = slugParams.parse(params);
      return answer('Failed to delete LLM connection', 'final', async () => {
        const connection = getLlmConnection(slug);
        if (!connection) throw new Refusal('resource_not_found', 'Connection not found');
        // Refused before any step that changes something, so the chats of a managed connection
        // stay where they are.
        if (connection.authType === 'managed')
          throw new Refusal('permission_denied', 'Managed connections cannot be deleted');
        // Has to happen while the connection still exists, so that its chats can move to the
        // default one.
        sessionManager.leaveConnection(slug);
        const success = deleteLlmConnection(slug);
        // Credentials and the rejection mark are kept under the slug. Left behind, they would
        // apply to a later connection with the same slug; if the deletion failed, the connection
        // still needs them.
        if (success) {
          await getCredentialManager().deleteLlmCredentials(slug);
          invalidateNativeAnthropicModelsHydration(slug);
          clearConnectionAuthFailed(slug);
          ipcLog.info(`llmConnections.delete: Deleted connection: ${slug}`);
        }
        announceChange();
        // A deletion that did not succeed is still answered with an ok envelope, and `success`
        // tells the difference.
        return { success };
      });
    },
  };
}
