export interface ConnectorTool {
  name: string;
  description: string;
  /** Agents do not get it, since the model provider refuses the names of its parameters. */
  isRefused?: true;
}

export type ConnectorToolsResult =
  { success: true; tools: ConnectorTool[] } | { success: false; error: string };

export interface ConnectorsRpc {
  'connectors.getTools': {
    params: { workspaceId: string; sourceSlug: string };
    result: ConnectorToolsResult;
  };
}
