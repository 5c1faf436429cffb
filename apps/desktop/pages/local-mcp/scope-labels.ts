/*
 * Gives each connection scope the short label to show.
 */
import type { LocalMcpScope } from '@ostral/core/local-mcp/inspection';

export const SCOPE_LABELS: Record<LocalMcpScope, string> = { workspace: 'Workspace', global: 'Global' };
