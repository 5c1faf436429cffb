// The engine has renamed these tools over time and still answers to both names.

export function isSubagentTool(toolName: string | undefined): boolean {
  return toolName === 'Task' || toolName === 'Agent';
}

export function isKillShellTool(toolName: string): boolean {
  return toolName === 'KillShell' || toolName === 'TaskStop';
}

/** "Monitor" runs its command in the background, and reports what that prints. */
export function isShellTool(toolName: string): boolean {
  return toolName === 'Bash' || toolName === 'Monitor';
}
