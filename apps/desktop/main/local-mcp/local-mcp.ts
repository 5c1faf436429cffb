import { loadUserMcpServers } from '@ostral/shared/local-mcp/config/config-files';
import { inspectLocalMcpConfigForWorkspace } from '@ostral/shared/local-mcp/config/inspect-config';
import { LocalMcpCredentialService } from './credentials/credential-service';
import type { IsRunning } from './status/server-checker';
import { LocalMcpStatusService } from './status/status-service';

/** The user's own MCP servers, as sessions, the settings and the browser's return all share them. */
export function createLocalMcp(isRunningInChat?: IsRunning) {
  const credentialService = new LocalMcpCredentialService();
  const statusService = new LocalMcpStatusService(credentialService, isRunningInChat);
  return { loadUserMcpServers, inspectLocalMcpConfigForWorkspace, credentialService, statusService };
}
