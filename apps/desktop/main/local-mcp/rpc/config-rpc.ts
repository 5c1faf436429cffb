import { fail, ok } from '@ostral/contract/envelope';
import type { LocalMcpConfigRpc } from '@ostral/contract/rpc/local-mcp';
import type { LocalMcpInspection } from '@ostral/core/local-mcp/inspection';
import type { LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import type { Handlers } from '../../ipc/handlers';
import { applyLocalMcpPatch, previewLocalMcpInstall } from '../changes/add-and-remove';
import { setLocalMcpEditToolsDisabled } from '../changes/entry-edits';
import { listConfiguredLocalMcpIpcResponse } from '../config-resource';
import { connectionVerificationFailureMessage } from '../failure-mapping';
import { guarded, RETRY, refusal, validated } from './answers';
import {
  LocalMcpApplyPatchParams,
  LocalMcpApplyTrustedGithubInstallParams,
  LocalMcpHostedUrlCandidateParams,
  LocalMcpPatchParams,
  LocalMcpPreviewTrustedGithubInstallParams,
  LocalMcpSetEditToolsDisabledParams,
} from './params';
import type { LocalMcpRpcDeps } from './rpc-deps';
import { verifyChangedServer } from './verify-connection';

/** A new OAuth server cannot connect before its user has signed in, so that is no failed add. */
function canFinishAddWithAccountConnection(
  { status, key, scope }: LocalMcpServerStatus,
  { servers }: LocalMcpInspection,
): boolean {
  const server = servers.find((row) => row.key === key && row.scope === scope);
  return status === 'needs_auth' && server?.redactedConfig.authType === 'oauth';
}

export function createLocalMcpConfigRpcs(deps: LocalMcpRpcDeps): Handlers<LocalMcpConfigRpc> {
  const { credentialService, statusService, discoveryService, installService, runtime } = deps;
  const invalidate = () => deps.broadcastInvalidation('localMcpConfig');

  return {
    'localMcp.listConfigured': guarded('Failed to list configured MCP servers', (params) =>
      listConfiguredLocalMcpIpcResponse(params, {
        statusService,
        devOAuthCallbackPorts: deps.browserReturnServer.getDevOAuthCallbackPortsInspection(),
      }),
    ),

    'localMcp.listStarterCandidates': guarded('Failed to list Custom MCP starters', async () =>
      ok(discoveryService.listStarterCandidates()),
    ),

    'localMcp.resolveHostedUrlCandidate': validated(
      LocalMcpHostedUrlCandidateParams,
      { invalid: 'Invalid hosted MCP URL request', failed: 'Failed to review hosted MCP URL' },
      async (request) => ok(await discoveryService.resolveHostedUrlCandidate(request)),
    ),

    'localMcp.previewInstall': validated(
      LocalMcpPatchParams,
      { invalid: 'Invalid local MCP patch request', failed: 'Failed to preview MCP connection change' },
      async (request) => {
        const result = await previewLocalMcpInstall(request, runtime);
        return result.ok ? ok(result.preview) : refusal(result);
      },
    ),

    'localMcp.applyPatch': validated(
      LocalMcpApplyPatchParams,
      { invalid: 'Invalid local MCP patch request', failed: 'Failed to apply MCP connection change' },
      async (request) => {
        const result = await applyLocalMcpPatch(request, { credentialService, ...runtime });
        if (!result.ok) return refusal(result);
        if (request.operation !== 'add' || !request.verifyConnection) {
          invalidate();
          return ok(result);
        }
        const check = await verifyChangedServer(deps, request, result.key);
        if (!check.ok) return refusal(check);
        const { status } = check;
        return status.status === 'connected' || canFinishAddWithAccountConnection(status, result.inspection)
          ? ok({ ...result, status })
          : fail('conflict', connectionVerificationFailureMessage(status), RETRY);
      },
    ),

    'localMcp.previewTrustedGithubInstall': validated(
      LocalMcpPreviewTrustedGithubInstallParams,
      {
        invalid: 'Invalid trusted GitHub MCP install request',
        failed: 'Failed to review trusted GitHub MCP install',
      },
      async (request) => ok(await installService.preview(request)),
    ),

    'localMcp.applyTrustedGithubInstall': validated(
      LocalMcpApplyTrustedGithubInstallParams,
      {
        invalid: 'Invalid trusted GitHub MCP install approval',
        failed: 'Failed to apply trusted GitHub MCP install',
      },
      async (approval) => ok(await installService.apply(approval).finally(invalidate)),
    ),

    'localMcp.setEditToolsDisabled': validated(
      LocalMcpSetEditToolsDisabledParams,
      { invalid: 'Invalid local MCP edit policy request', failed: 'Failed to update MCP edit policy' },
      async (request) => {
        const result = await setLocalMcpEditToolsDisabled(request);
        if (!result.ok) return refusal(result);
        invalidate();
        return ok(result);
      },
    ),
  };
}
