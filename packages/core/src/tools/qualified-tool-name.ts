export const MCP_QUALIFIED_TOOL_PREFIX = 'mcp__';
const MCP_QUALIFIED_TOOL_SEPARATOR = '__';

/** The name of an MCP tool as the agent sees it. The tool slug may contain "__"; the server slug never does. */
export interface QualifiedToolName {
  qualifiedName: string;
  serverSlug: string;
  toolSlug: string;
}

export function parseQualifiedToolName(name: string | null | undefined): QualifiedToolName | null {
  if (!name?.startsWith(MCP_QUALIFIED_TOOL_PREFIX)) return null;
  const [serverSlug, ...rest] = name
    .slice(MCP_QUALIFIED_TOOL_PREFIX.length)
    .split(MCP_QUALIFIED_TOOL_SEPARATOR);
  const toolSlug = rest.join(MCP_QUALIFIED_TOOL_SEPARATOR);
  return serverSlug && toolSlug ? { qualifiedName: name, serverSlug, toolSlug } : null;
}

/** How the engine names a server or a tool to the agent: "mcp.example.com" becomes "mcp_example_com". */
export function toEngineName(name: string): string {
  return name.replace(/[^A-Za-z0-9_-]/g, '_');
}

/** From the names that the configuration and the server use. */
export function formatQualifiedToolName(serverKey: string, toolName: string): string {
  return (
    MCP_QUALIFIED_TOOL_PREFIX +
    toEngineName(serverKey) +
    MCP_QUALIFIED_TOOL_SEPARATOR +
    toEngineName(toolName)
  );
}

/** Whether a recorded name is the given tool, either plain or on any MCP server. */
export function matchesToolName(recordedName: string | null | undefined, toolName: string): boolean {
  return recordedName === toolName || parseQualifiedToolName(recordedName)?.toolSlug === toolName;
}
