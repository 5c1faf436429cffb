/** A mini agent makes quick edits of configuration files, with few tools and no thinking. */

export const MINI_AGENT_TOOLS = ['Read', 'Edit', 'Write', 'Glob', 'Grep', 'Bash'];
export const MINI_AGENT_MCP_KEYS = ['session', 'tarnovels-docs'];

export function isMiniAgent(config: { systemPromptPreset?: string }): boolean {
  return config.systemPromptPreset === 'mini';
}

export function filterMcpServersForMiniAgent<Server>(
  servers: Record<string, Server>,
  keys: string[],
): Record<string, Server> {
  return Object.fromEntries(Object.entries(servers).filter(([key]) => keys.includes(key)));
}
