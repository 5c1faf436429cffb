import { WorkspaceId } from '@ostral/ids/kinds';
import { connectActionCards } from '../../action-cards/connect-action-cards';
import { createActionCardIntegrationRegistry } from '../../action-cards/integrations/registry';
import type { CoreServices } from './core';
import type { IntegrationServices } from './integrations';
import type { SessionGroup } from './sessions';

/** A draft that was left alone for so long keeps the chat of its run no longer. */
const STALE_DRAFT_MS = 30 * 24 * 60 * 60 * 1000;

/** Outgoing actions that the agent drafts and the user approves. */
export function createActionCardServices(services: CoreServices & SessionGroup & IntegrationServices) {
  const {
    sessionManager,
    sessionJanitor,
    authProvider,
    backend,
    backendFetch,
    broadcastInvalidation,
    lifecycle,
  } = services;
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
  sessionJanitor.setDrafterFinder(async (workspaceId) => {
    const cards = await actionCardService.listOpen(WorkspaceId.fromUuid(workspaceId));
    if (!cards.ok) throw new Error('The action cards could not be listed');
    return cards.value
      .filter(({ latestEventCreatedAt }) => Date.now() < latestEventCreatedAt.getTime() + STALE_DRAFT_MS)
      .map(({ sessionId }) => sessionId);
  });
  services.integrationService.onConnected('Resuming action cards', async (workspaceId) => {
    await actionCardService.resolveAwaitingAuth(WorkspaceId.fromUuid(workspaceId));
  });
  lifecycle.add({
    name: 'action cards',
    stop: () => actionCardService.finishWork(),
    isBusy: () => actionCardService.isSending(),
  });
  return { actionCardService };
}
