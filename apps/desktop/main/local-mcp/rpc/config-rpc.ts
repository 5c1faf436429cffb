/*
 * Answers the configuration calls for local MCP servers: listing, finding candidates, previewing
 * and applying changes, and setting the edit policy. Each handler that takes parameters parses
 * them first and then runs its work inside `answer` with a fallback message and a retry. Work that
 * reports refusals as values goes through `successOrRefusal`, so the lines after it deal only with
 * success. Changes are followed by an invalidation, except that an add with verification goes on
 * to test the new server.
 */
import type { LocalMcpConfigRpc } from '@ostral/contract/rpc/local-mcp';
import type { LocalMcpInspection } from '@ostral/core/local-mcp/inspection';
import type { LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import { answer } from '../../ipc/answer';
import type { Handlers } from '../../ipc/handlers';
import { RETRY, Refusal } from '../../ipc/refusal';
import { applyLocalMcpPatch, previewLocalMcpInstall } from '../changes/add-and-remove';
import { setLocalMcpEditToolsDisabled } from '../changes/entry-edits';
import { listConfiguredLocalMcp } from '../config-resource';
import { connectionVerificationFailureMessage } from '../failure-mapping';
import {
  LocalMcpApplyPatchParams,
  LocalMcpApplyTrustedGithubInstallParams,
  LocalMcpHostedUrlCandidateParams,
  LocalMcpPatchParams,
  LocalMcpPreviewTrustedGithubInstallParams,
  LocalMcpSetEditToolsDisabledParams,
  LocalMcpWorkspaceParams,
} from './params';
import type { LocalMcpRpcDeps } from './rpc-deps';
import { successOrRefusal } from './success-or-refusal';
import { verifyChangedServer } from './verify-connection';

/** A new OAuth server cannot connect before its user has signed in, so that is no failed add. */
function canFinishAddWithAccountConnection(
  { status, key, scope }: LocalMcpServerStatus,
  { servers }: LocalMcpInspection,
): boolean {
  // Key and scope are compared together, because the same key may occur in more than one scope.
  const server = servers.find((row) => row.key === key && row.scope === scope);
  return status === 'needs_auth' && server?.redactedConfig.authType === 'oauth';
}

/**
 * The handlers share the services in `deps` and keep no state of their own between calls.
 */
export function createLocalMcpConfigRpcs(deps: LocalMcpRpcDeps): Handlers<LocalMcpConfigRpc> {
  const { credentialService, statusService, discoveryService, installService, runtime } = deps;
  const invalidate = () => deps.broadcastInvalidation('localMcpConfig');

  return {
    'localMcp.listConfigured': async (params) => {
      // Parsing happens outside `answer`, here and in the other handlers, so invalid parameters
      // reject with the schema's error and do not get the fallback message.
      const { workspaceId } = LocalMcpWorkspaceParams.parse(params);
      return answer('Failed to list configured MCP servers', 'retry', () =>
        listConfiguredLocalMcp(workspaceId, {
          statusService,
          devOAuthCallbackPorts: deps.browserReturnServer.getDevOAuthCallbackPortsInspection(),
        }),
      );
    },

    'localMcp.listStarterCandidates': () =>
      answer('Failed to list Custom MCP starters', 'retry', () => discoveryService.listStarterCandidates()),

    'localMcp.resolveHostedUrlCandidate': async (params) => {
      const request = LocalMcpHostedUrlCandidateParams.parse(params);
      return answer('Failed to review hosted MCP URL', 'retry', () =>
        discoveryService.resolveHostedUrlCandidate(request),
      );
    },

    'localMcp.previewInstall': async (params) => {
      const request = LocalMcpPatchParams.parse(params);
      // Only the `preview` member is returned; the rest of the result stays on this side.
      return answer(
        'Failed to preview MCP connection change',
        'retry',
        async () => successOrRefusal(await previewLocalMcpInstall(request, runtime)).preview,
      );
    },

    'localMcp.applyPatch': async (params) => {
      const request = LocalMcpApplyPatchParams.parse(params);
      return answer('Failed to apply MCP connection change', 'retry', async () => {
        // The patch has to be applied before verification, which needs the resulting `key` to find
        // the server.
        const result = successOrRefusal(await applyLocalMcpPatch(request, { credentialService, ...runtime }));
        // Verification is for adds that ask for it. An add without `verifyConnection`, or another
        // operation even with it, returns here.
        if (request.operation !== 'add' || !request.verifyConnection) {
          invalidate();
          return result;
        }
        const { status } = successOrRefusal(await verifyChangedServer(deps, request, result.key));
        // A new OAuth entry that reports `needs_auth` passes, and its status is returned so that
        // the user can sign in next. The same status on an entry with another `authType` is a
        // conflict, as is `start_failed` on either.
        if (status.status !== 'connected' && !canFinishAddWithAccountConnection(status, result.inspection))
          throw new Refusal('conflict', connectionVerificationFailureMessage(status), RETRY);
        return { ...result, status };
      });
    },

    'localMcp.previewTrustedGithubInstall': async (params) => {
      const request = LocalMcpPreviewTrustedGithubInstallParams.parse(params);
      return answer('Failed to review trusted GitHub MCP install', 'retry', () =>
        installService.preview(request),
      );
    },

    'localMcp.applyTrustedGithubInstall': async (params) => {
      const approval = LocalMcpApplyTrustedGithubInstallParams.parse(params);
      // `finally` announces the change whether the install succeeds or rejects, and passes the
      // outcome on unchanged.
      return answer('Failed to apply trusted GitHub MCP install', 'retry', () =>
        installService.apply(approval).finally(invalidate),
      );
    },

    'localMcp.setEditToolsDisabled': async (params) => {
      const request = LocalMcpSetEditToolsDisabledParams.parse(params);
      return answer('Failed to update MCP edit policy', 'retry', async () => {
        // A refusal leaves the function here, so nothing is announced unless the policy was
        // updated.
        const result = successOrRefusal(await setLocalMcpEditToolsDisabled(request));
        invalidate();
        return result;
      });
    },
  };
}
