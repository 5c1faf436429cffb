/*
 * Builds the MCP group around one `runtime` object and ties it to the session manager in both
 * directions: the group asks the manager whether a chat runs a server, and the manager receives
 * the finished group through `connect`. The manager must therefore exist first. A refresh service
 * built over the same group starts and stops with the lifecycle, and window focus prompts it as
 * well.
 */
import { mainLog } from '@ostral/shared/logging/logger';
import { SchedulerService } from '@ostral/shared/scheduler/scheduler-service';
import type { LauncherRuntime } from '../../local-mcp/github/launcher-config';
import { createLocalMcp } from '../../local-mcp/local-mcp';
import { LocalMcpOAuthRefreshService } from '../../local-mcp/oauth/oauth-refresh-service';
import { resolveLocalMcpRuntimePath } from '../../local-mcp/runtime-path';
import type { CoreServices } from './core';
import type { SessionGroup } from './sessions';

export type LocalMcpServices = ReturnType<typeof createLocalMcpServices>;

/** The MCP servers of "mcp.json": their secrets, their statuses and the renewal of their sign-ins. */
export function createLocalMcpServices({
  host,
  lifecycle,
  windowManager,
  sessionManager,
  broadcastInvalidation,
}: CoreServices & SessionGroup) {
  const runtime: LauncherRuntime = {
    resolveRuntimePath: (key) => resolveLocalMcpRuntimePath(host.app, key),
    scriptRuntimeEnv: host.app.scriptRuntime.env,
  };
  const localMcp = createLocalMcp({
    isRunningInChat: (key, config) => sessionManager.runsMcpServer(key, config),
    runtime,
  });
  sessionManager.connect({ localMcp });

  const oauthRefresh = new LocalMcpOAuthRefreshService({
    ...localMcp,
    broadcastInvalidation,
    createScheduler: (onTick) => new SchedulerService(onTick),
    logger: mainLog,
  });
  // Gaining focus counts and losing it does not, so moving from one window to another does not
  // kick the refresh twice.
  windowManager.on('focusChanged', (_windowId, focused) => {
    if (focused) oauthRefresh.kick('focus');
  });
  lifecycle.add({
    name: 'MCP token refresh',
    start: () => oauthRefresh.start(),
    stop: () => oauthRefresh.stop(),
  });
  return { localMcp, localMcpRuntime: runtime };
}
