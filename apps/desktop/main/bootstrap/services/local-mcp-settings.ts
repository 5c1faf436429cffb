/*
 * Gathers what the RPC layer for the user's MCP servers works with into one object. The credential
 * service, the status service and the runtime come from groups built earlier, while the installer,
 * the discovery service and the reconnect service are built here. Planner events flow the other
 * way, from the installer out to the windows.
 */
import { McpDiscoveryService } from '../../local-mcp/discovery/discovery-service';
import { TrustedGithubMcpInstallService } from '../../local-mcp/github/install-service';
import { DefaultTrustedGithubPlanner } from '../../local-mcp/github/planner/planner';
import { resolveTrustedGithubPlannerCredentials } from '../../local-mcp/github/planner/planner-credentials';
import { LocalMcpReconnectSessionService } from '../../local-mcp/reconnect/reconnect-session-service';
import type { LocalMcpRpcDeps } from '../../local-mcp/rpc/rpc-deps';
import { resolveClaudeRuntimeForMain } from '../../runtime/claude-runtime';
import type { Services } from '../services';

/** The services that only the settings of the user's MCP servers need, beside those that sessions share. */
export function createLocalMcpRpcDeps(services: Services): LocalMcpRpcDeps {
  const { host, backend, windowManager, sessionManager, browserReturnServer, broadcastInvalidation } =
    services;
  const { credentialService, statusService } = services.localMcp;
  const runtime = services.localMcpRuntime;
  const installService = new TrustedGithubMcpInstallService({
    credentialService,
    runtime,
    planner: new DefaultTrustedGithubPlanner({
      // Both resolvers are functions, so credentials and runtime configuration are worked out when
      // the planner asks for them, not while the services are being put together.
      resolveCredentials: () => resolveTrustedGithubPlannerCredentials(backend.proxyUrl),
      resolveRuntimeConfig: () => resolveClaudeRuntimeForMain(host.app),
    }),
    onPlannerStream(event) {
      // The event goes to the windows of its own workspace alone. With none open the loop does
      // nothing, and the event is not kept here for later.
      for (const window of windowManager.getAllWindowsForWorkspace(event.workspaceId))
        window.send('LOCAL_MCP_TRUSTED_GITHUB_PLANNER_STREAM', event);
    },
  });
  return {
    credentialService,
    statusService,
    installService,
    discoveryService: new McpDiscoveryService(),
    reconnectService: new LocalMcpReconnectSessionService(sessionManager),
    browserReturnServer,
    runtime,
    openExternal: (url) => host.shell.openExternal(url),
    broadcastInvalidation,
  };
}
