// The engine has renamed these tools over time and still answers to both names.

export function isSubagentTool(toolName: string | undefined): boolean {
  return toolName === 'Task' || toolName === 'Agent';
}

export function isKillShellTool(toolName: string): boolean {
  return toolName === 'KillShell' || toolName === 'TaskStop';
}
