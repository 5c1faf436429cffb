import type { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';

/** Adds a server as the settings page does: a review, then the change. */
export async function addMcpServer(
  client: BridgeClient,
  address: { workspaceId: string; scope: 'workspace' | 'global'; key: string },
  config: object,
): Promise<void> {
  const { workspaceId, scope: targetScope, key } = address;
  const configText = JSON.stringify(config);
  const change = { workspaceId, targetScope, key, operation: 'add', configText } as const;
  const { targetFingerprint, reviewFingerprint } = await client.rpc('localMcp.previewInstall', change);
  await client.rpc('localMcp.applyPatch', { ...change, targetFingerprint, reviewFingerprint });
}
