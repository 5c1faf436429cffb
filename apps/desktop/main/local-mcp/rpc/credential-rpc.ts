import { fail, ok } from '@ostral/contract/envelope';
import type { LocalMcpCredentialRpc } from '@ostral/contract/rpc/local-mcp';
import type { Handlers } from '../../ipc/handlers';
import {
  applyLocalMcpCredentialMigration,
  previewLocalMcpCredentialMigration,
} from '../changes/credential-migration';
import { storeLocalMcpCredential } from '../changes/entry-edits';
import { credentialVerificationFailureMessage } from '../failure-mapping';
import { RETRY, refusal, validated } from './answers';
import {
  LocalMcpApplyCredentialMigrationParams,
  LocalMcpCredentialMigrationParams,
  LocalMcpStoreCredentialParams,
} from './params';
import type { LocalMcpRpcDeps } from './rpc-deps';
import { verifyChangedServer } from './verify-connection';

const INVALID_MIGRATION = 'Invalid local MCP credential migration request';

export function createLocalMcpCredentialRpcs(deps: LocalMcpRpcDeps): Handlers<LocalMcpCredentialRpc> {
  return {
    'localMcp.previewCredentialMigration': validated(
      LocalMcpCredentialMigrationParams,
      { invalid: INVALID_MIGRATION, failed: 'Failed to preview MCP credential migration' },
      async (request) => {
        const result = await previewLocalMcpCredentialMigration(request);
        return result.ok ? ok(result.preview) : refusal(result);
      },
    ),

    'localMcp.applyCredentialMigration': validated(
      LocalMcpApplyCredentialMigrationParams,
      { invalid: INVALID_MIGRATION, failed: 'Failed to apply MCP credential migration' },
      async (request) => {
        const result = await applyLocalMcpCredentialMigration(request, deps);
        if (!result.ok) return refusal(result);
        deps.broadcastInvalidation('localMcpConfig');
        return ok(result);
      },
    ),

    'localMcp.storeCredential': validated(
      LocalMcpStoreCredentialParams,
      { invalid: 'Invalid local MCP credential request', failed: 'Failed to store MCP credential' },
      async (request) => {
        const result = await storeLocalMcpCredential(request, deps);
        if (!result.ok) return refusal(result);
        if (!request.verifyConnection) {
          deps.broadcastInvalidation('localMcpConfig');
          return ok(result);
        }
        const check = await verifyChangedServer(deps, request, request.key);
        if (!check.ok) return refusal(check);
        const { status } = check;
        return status.status === 'connected'
          ? ok({ ...result, status })
          : fail('conflict', credentialVerificationFailureMessage(status), RETRY);
      },
    ),
  };
}
