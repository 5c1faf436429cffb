import type { McpServerConfig, RemoteMcpServerConfig } from './mcp-config';
import type { LocalMcpToolSnapshot } from './server-records';

/** An entry of the starter catalogue as the pages see it. Its configuration is made only at install. */
export interface LocalMcpStarterCandidate {
  id: string;
  defaultKey: string;
  displayName: string;
  description: string;
  transport: McpServerConfig['type'];
  setupRequirements: string[];
}

export interface McpDiscoveryEvidence {
  kind: 'url_safety' | 'protocol' | 'auth_required' | 'automated_check_failed' | 'automated_check_skipped';
  label: string;
  message: string;
  checkedAt: number;
  toolCount?: number;
  tools?: LocalMcpToolSnapshot[];
}

export interface McpHostedUrlCandidate {
  id: string;
  label: string;
  transport: RemoteMcpServerConfig['type'];
  url: string;
  config: RemoteMcpServerConfig;
  configText: string;
  /** Only a candidate with this label may be added. */
  trustLabels: 'protocol_verified'[];
  evidence: McpDiscoveryEvidence[];
  setupRequirements: string[];
  automatedCheck: 'verified' | 'auth_required' | 'failed' | 'skipped';
}
