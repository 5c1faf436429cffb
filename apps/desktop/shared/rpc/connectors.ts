export interface ConnectorTool {
  name: string;
  description: string;
}

export type ConnectorToolsResult =
  { success: true; tools: ConnectorTool[] } | { success: false; error: string };

export interface ConnectorsRpc {
  'connectors.getTools': {
    params: { workspaceId: string; sourceSlug: string };
    result: ConnectorToolsResult;
  };
}
