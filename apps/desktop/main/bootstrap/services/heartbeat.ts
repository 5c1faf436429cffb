/*
 * Creates the heartbeat service and feeds it the current user and newly connected apps. The user
 * comes from two places: the auth status read at start, and after that the `authChanges` events.
 * Workspaces with a running heartbeat make it count as busy.
 */
import type { AuthStatus } from '@ostral/core/account/auth-status';
import { HeartbeatService } from '../../heartbeat/heartbeat-service';
import { broadcast } from '../../ipc/broadcast';
import type { CoreServices } from './core';
import type { IntegrationServices } from './integrations';
import type { SessionGroup } from './sessions';

/**
 * Null means signed out. A signed-in status without an email still gives a string, so the two
 * cases stay distinguishable.
 */
const userOf = (status: AuthStatus) => (status.authenticated ? (status.userEmail ?? '') : null);

export function createHeartbeatServices(services: CoreServices & SessionGroup & IntegrationServices) {
  const { authProvider, integrationService, lifecycle } = services;
  const heartbeatService = new HeartbeatService({
    ...services,
    broadcastHeartbeatState: (state) => broadcast('HEARTBEAT_STATE', state),
  });
  integrationService.onConnected('Heartbeat activation', (workspaceId, slug) =>
    heartbeatService.activateHeartbeatForConnectedIntegration(workspaceId, slug),
  );
  services.authChanges.on('changed', (status) => heartbeatService.setUser(userOf(status)));
  lifecycle.add({
    name: 'the heartbeat',
    start: async () => heartbeatService.start(userOf(await authProvider.getAuthStatus())),
    stop: () => heartbeatService.stop(),
    isBusy: () => heartbeatService.state.runningWorkspaceIds.length > 0,
  });
  return { heartbeatService };
}
