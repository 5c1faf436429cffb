import { rpc } from '../bridge-client/requests';
import { createKeyedCache } from '../stores/data/keyed-cache';

// The listing, not the resource: only the listing tells of the development callback port.
const cache = createKeyedCache({
  scope: 'workspace',
  invalidatedBy: 'localMcpConfig',
  load: (workspaceId: string) => rpc('localMcp.listConfigured', { workspaceId }),
});

/** A workspace's own MCP servers, with their latest statuses. */
export function useLocalMcpConfig(workspaceId: string) {
  return cache.useEntry([workspaceId]);
}
