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

export function formatQualifiedToolName({
  serverSlug,
  toolSlug,
}: Omit<QualifiedToolName, 'qualifiedName'>): string {
  return MCP_QUALIFIED_TOOL_PREFIX + serverSlug + MCP_QUALIFIED_TOOL_SEPARATOR + toolSlug;
}

/** Whether a recorded name is the given tool, either plain or on any MCP server. */
export function matchesToolName(recordedName: string | null | undefined, toolName: string): boolean {
  return recordedName === toolName || parseQualifiedToolName(recordedName)?.toolSlug === toolName;
}
