import { loadUserMcpServers } from '@ostral/shared/local-mcp/config/config-files';
import { inspectLocalMcpConfigForWorkspace } from '@ostral/shared/local-mcp/config/inspect-config';
import { LocalMcpCredentialService } from './credentials/credential-service';
import { type LocalMcpStatusOptions, LocalMcpStatusService } from './status/status-service';

/** The user's own MCP servers, as sessions, the settings and the browser's return all share them. */
export function createLocalMcp(options?: LocalMcpStatusOptions) {
  const credentialService = new LocalMcpCredentialService();
  const statusService = new LocalMcpStatusService(credentialService, options);
  return { loadUserMcpServers, inspectLocalMcpConfigForWorkspace, credentialService, statusService };
}
