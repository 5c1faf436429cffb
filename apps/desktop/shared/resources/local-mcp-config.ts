import type { LocalMcpConfigInspection } from '@ostral/core/local-mcp/inspection';

export interface LocalMcpConfigResource {
  /** The user's own MCP servers for a workspace, with their latest statuses. */
  get: { params: { workspaceId: string }; result: LocalMcpConfigInspection };
}
