import { mainLog } from '@ostral/shared/logging/logger';
import { SchedulerService } from '@ostral/shared/scheduler/scheduler-service';
import { createLocalMcp } from '../../local-mcp/local-mcp';
import { LocalMcpOAuthRefreshService } from '../../local-mcp/oauth/oauth-refresh-service';
import type { CoreServices } from './core';
import type { SessionGroup } from './sessions';

export type LocalMcpServices = ReturnType<typeof createLocalMcpServices>;

/** The MCP servers of "mcp.json": their secrets, their statuses and the renewal of their sign-ins. */
export function createLocalMcpServices({
  lifecycle,
  windowManager,
  sessionManager,
  broadcastInvalidation,
}: CoreServices & SessionGroup) {
  const localMcp = createLocalMcp((key, config) => sessionManager.runsMcpServer(key, config));
  sessionManager.connect({ localMcp });

  const oauthRefresh = new LocalMcpOAuthRefreshService({
    ...localMcp,
    broadcastInvalidation,
    createScheduler: (onTick) => new SchedulerService(onTick),
    logger: mainLog,
  });
  windowManager.on('focusChanged', (_windowId, focused) => {
    if (focused) oauthRefresh.kick('focus');
  });
  lifecycle.add({
    name: 'MCP token refresh',
    start: () => oauthRefresh.start(),
    stop: () => oauthRefresh.stop(),
  });
  return { localMcp };
}
