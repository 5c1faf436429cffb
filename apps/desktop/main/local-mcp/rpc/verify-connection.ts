import type { TargetRequest } from '../changes/open-target';
import type { LocalMcpRpcDeps } from './rpc-deps';

/** Checks a server that has just been changed. The pages hear of the change whatever the check finds. */
export async function verifyChangedServer(
  { statusService, broadcastInvalidation }: LocalMcpRpcDeps,
  { workspaceId, targetScope }: TargetRequest,
  key: string,
) {
  try {
    return await statusService.checkServer({ workspaceId, scope: targetScope, key, force: true });
  } finally {
    broadcastInvalidation('localMcpConfig');
  }
}
