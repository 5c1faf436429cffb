import { WorkspaceId } from '@ostral/ids/kinds';
import { connectActionCards } from '../../action-cards/connect-action-cards';
import { createActionCardIntegrationRegistry } from '../../action-cards/integrations/registry';
import type { CoreServices } from './core';
import type { IntegrationServices } from './integrations';
import type { SessionGroup } from './sessions';

/** Outgoing actions that the agent drafts and the user approves. */
export function createActionCardServices(services: CoreServices & SessionGroup & IntegrationServices) {
  const { sessionManager, authProvider, backend, backendFetch, broadcastInvalidation, lifecycle } = services;
  const actionCardService = connectActionCards(sessionManager, {
    integrations: createActionCardIntegrationRegistry(backendFetch),
    backendUrl: backend.backendUrl,
    authProvider,
    backendFetch,
    broadcastInvalidation,
    async waitForSessions() {
      await services.startupReadiness.waitFor('sessionRuntime');
      // The chats are being closed, and an agent that is woken now would be cut off. The next run tells them.
      if (lifecycle.isQuitting) await new Promise(() => {});
    },
  });
  services.integrationService.onConnected('Resuming action cards', async (workspaceId) => {
    await actionCardService.resolveAwaitingAuth(WorkspaceId.fromUuid(workspaceId));
  });
  lifecycle.add({
    name: 'action cards',
    stop: () => actionCardService.finishWork(),
    // Each send ends by itself, which takes up to four minutes for large files on a slow line.
    stopLimitMs: 300_000,
    isBusy: () => actionCardService.isSending(),
  });
  return { actionCardService };
}
