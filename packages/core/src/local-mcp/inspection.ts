import type { DevOAuthCallbackPortsInspection } from '../account/callback-ports';
import type { LocalMcpServerEntry, LocalMcpServerStatus } from './server-records';

export type LocalMcpScope = LocalMcpServerEntry['scope'];

export interface LocalMcpFileSummary {
  status: 'loaded' | 'missing' | 'invalid';
  scope: LocalMcpScope;
  path: string;
  serverCount: number;
  /** Why the file is invalid, or which entries of a loaded one are skipped, and why. */
  error?: string;
}

/** Every entry of the two "mcp.json" files that apply to a workspace, without its secrets. */
export interface LocalMcpInspection {
  workspaceId: string;
  localMcpServersEnabled: boolean;
  files: Record<LocalMcpScope, LocalMcpFileSummary>;
  servers: LocalMcpServerEntry[];
}

export interface LocalMcpConfigInspection extends LocalMcpInspection {
  /** Newest first. A server of which nothing is known has none. */
  statuses: LocalMcpServerStatus[];
  devOAuthCallbackPorts?: DevOAuthCallbackPortsInspection;
}
