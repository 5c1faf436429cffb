/*
 * Moves credentials out of a server's configuration and stores new ones. A migration takes two
 * calls: the preview yields the fingerprints that the apply request must carry. Storing a
 * credential ends in one of two ways: without a check the old status is dropped, and with one the
 * server is checked at once. Either way the pages are told after the value is stored.
 */
import type { LocalMcpCredentialRpc } from '@ostral/contract/rpc/local-mcp';
import { answer } from '../../ipc/answer';
import type { Handlers } from '../../ipc/handlers';
import { RETRY, Refusal } from '../../ipc/refusal';
import {
  applyLocalMcpCredentialMigration,
  previewLocalMcpCredentialMigration,
} from '../changes/credential-migration';
import { storeLocalMcpCredential } from '../changes/entry-edits';
import { credentialVerificationFailureMessage } from '../failure-mapping';
import {
  LocalMcpApplyCredentialMigrationParams,
  LocalMcpCredentialMigrationParams,
  LocalMcpStoreCredentialParams,
} from './params';
import type { LocalMcpRpcDeps } from './rpc-deps';
import { successOrRefusal } from './success-or-refusal';
import { verifyChangedServer } from './verify-connection';

export function createLocalMcpCredentialRpcs(deps: LocalMcpRpcDeps): Handlers<LocalMcpCredentialRpc> {
  return {
    'localMcp.previewCredentialMigration': async (params) => {
      const request = LocalMcpCredentialMigrationParams.parse(params);
      return answer(
        'Failed to preview MCP credential migration',
        'retry',
        async () => successOrRefusal(await previewLocalMcpCredentialMigration(request)).preview,
      );
    },

    'localMcp.applyCredentialMigration': async (params) => {
      const request = LocalMcpApplyCredentialMigrationParams.parse(params);
      return answer('Failed to apply MCP credential migration', 'retry', async () => {
        const result = successOrRefusal(await applyLocalMcpCredentialMigration(request, deps));
        deps.broadcastInvalidation('localMcpConfig');
        return result;
      });
    },

    'localMcp.storeCredential': async (params) => {
      const request = LocalMcpStoreCredentialParams.parse(params);
      return answer('Failed to store MCP credential', 'retry', async () => {
        const result = successOrRefusal(await storeLocalMcpCredential(request, deps));
        // The remembered status was found with the old credential. It is forgotten before the
        // broadcast, so that pages which ask again do not get it.
        if (!request.verifyConnection) {
          const { workspaceId, targetScope: scope, key } = request;
          deps.statusService.forget({ workspaceId, scope, key });
          deps.broadcastInvalidation('localMcpConfig');
          return result;
        }
        // No broadcast here, since `verifyChangedServer` sends one even if its check throws.
        const { status } = successOrRefusal(await verifyChangedServer(deps, request, request.key));
        // The credential is already stored and stays so. The refusal only reports that the server
        // does not connect with it, so the user can retry with another value.
        if (status.status !== 'connected')
          throw new Refusal('conflict', credentialVerificationFailureMessage(status), RETRY);
        return { ...result, status };
      });
    },
  };
}
