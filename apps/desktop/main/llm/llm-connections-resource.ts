import { fail, type IpcRecovery, type IpcResponse, ok } from '@ostral/contract/envelope';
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
import { failureMessage } from '../ipc/failure-message';
import type { ResourceHandlers } from '../ipc/handlers';
import { clearConnectionAuthFailed, onConnectionAuthFailedChange } from './auth-failed';
import { createParams, slugParams, updateParams } from './connection-params';
import { listConnectionsWithStatus } from './connection-status';
import type { LlmDeps } from './llm-deps';
import { invalidateNativeAnthropicModelsHydration } from './model-metadata';

function attempt<Data>(
  fallback: string,
  operation: () => Promise<IpcResponse<Data>>,
  recovery?: IpcRecovery,
): Promise<IpcResponse<Data>> {
  return operation().catch((error) => fail('internal', failureMessage(error, fallback), recovery));
}

export function createLlmConnectionsHandler({
  sessionManager,
  proxyUrl,
  broadcastInvalidation,
}: LlmDeps): ResourceHandlers<LlmConnectionsResource> {
  const announceChange = () => broadcastInvalidation('llmConnections');
  // The resource is served until the process ends, and so is this subscription.
  onConnectionAuthFailedChange(announceChange);

  return {
    list: () =>
      attempt('Failed to load LLM connections', async () => ok(await listConnectionsWithStatus(proxyUrl)), {
        kind: 'retry',
      }),

    get: async (params) => {
      const { slug } = slugParams.parse(params);
      return attempt('Failed to get LLM connection', async () => ok(getLlmConnection(slug)));
    },

    create: async (params) => {
      const connection = createParams.parse(params);
      return attempt('Failed to create LLM connection', async () => {
        if (getLlmConnection(connection.slug))
          return fail('input_invalid', 'Connection with this slug already exists');
        if (!addLlmConnection(connection)) return fail('internal', 'Failed to add LLM connection');
        ipcLog.info(`llmConnections.create: Created connection: ${connection.slug}`);
        announceChange();
        return ok(null);
      });
    },

    update: async (params) => {
      const { slug, ...updates } = updateParams.parse(params);
      return attempt('Failed to update LLM connection', async () => {
        if (!updateLlmConnection(slug, updates))
          return fail('resource_not_found', 'Failed to update connection');
        ipcLog.info(`llmConnections.update: Updated connection: ${slug}`);
        invalidateNativeAnthropicModelsHydration(slug);
        try {
          if (slug === getDefaultLlmConnection()) await sessionManager.reinitializeAuth();
        } finally {
          // The change is stored even when its key is missing.
          await sessionManager.invalidateAgentsForConnection(slug, 'llm_connection_update');
          announceChange();
        }
        return ok(null);
      });
    },

    delete: async (params) => {
      const { slug } = slugParams.parse(params);
      return attempt('Failed to delete LLM connection', async () => {
        const connection = getLlmConnection(slug);
        if (!connection) return fail('resource_not_found', 'Connection not found');
        if (connection.authType === 'managed')
          return fail('permission_denied', 'Managed connections cannot be deleted');
        const success = deleteLlmConnection(slug);
        if (success) {
          await getCredentialManager().deleteLlmCredentials(slug);
          invalidateNativeAnthropicModelsHydration(slug);
          clearConnectionAuthFailed(slug);
          await sessionManager.invalidateAgentsForConnection(slug, 'llm_connection_delete');
          ipcLog.info(`llmConnections.delete: Deleted connection: ${slug}`);
        }
        announceChange();
        return ok({ success });
      });
    },
  };
}
