/*
 * Holds the names of the scopes and the wording of counts.
 */
import type { LocalMcpScope } from '@ostral/core/local-mcp/inspection';

export const SCOPE_LABELS: Record<LocalMcpScope, string> = { workspace: 'Workspace', global: 'Global' };

/**
 * Zero takes the plural: "0 tools", "1 tool", "2 tools".
 */
export function countOf(count: number, noun: string): string {
  return `${count} ${noun}${count === 1 ? '' : 's'}`;
}
