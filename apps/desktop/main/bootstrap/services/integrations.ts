/*
 * Creates the service that connects the user's apps, and gives the session manager the functions
 * for the managed catalog and for marking an app as used. It comes after the desktop group, whose
 * notifications the contacts sync takes. Later groups register through onConnected to act on a new
 * connection, as the action cards and the heartbeat do.
 */
import { markIntegrationUsed } from '@ostral/shared/connectors/integration-meta';
import { ContactsSync } from '../../contacts/contacts-sync';
import { fetchIntegrationsCatalog } from '../../integrations/catalog-fetch';
import { IntegrationService } from '../../integrations/integration-service';
import { buildManagedMcpServers, isRetryableManagedCatalogError } from '../../integrations/managed-sources';
import { broadcast } from '../../ipc/broadcast';
import type { CoreServices } from './core';
import type { DesktopServices } from './desktop';
import type { SessionGroup } from './sessions';

export type IntegrationServices = ReturnType<typeof createIntegrationServices>;

/** The user's connected apps and, on macOS, their contacts. */
export function createIntegrationServices(services: CoreServices & SessionGroup & DesktopServices) {
  const { host, lifecycle, sessionManager, backendOffer } = services;
  const integrationService = new IntegrationService({
    ...services,
    openUrl: (url) => host.shell.openExternal(url),
    broadcastConnectResolved: (resolution) => broadcast('INTEGRATION_CONNECT_RESOLVED', resolution),
  });
  // The first app may have been listed without the window losing the focus.
  integrationService.onConnected('The look at what the backend offers', () => backendOffer.refreshOnReturn());
  sessionManager.connect({
    managedCatalog: { buildManagedMcpServers, isRetryableManagedCatalogError, fetchIntegrationsCatalog },
    markIntegrationUsed,
  });
  lifecycle.add({ name: 'pending app connections', stop: () => integrationService.clear() });
  // On other platforms no contacts sync is created and no lifecycle step is added for it.
  if (host.app.platform === 'darwin') {
    const contactsSync = new ContactsSync(services.notifications);
    lifecycle.add({
      name: 'contacts sync',
      start: () => contactsSync.start(),
      stop: () => contactsSync.stop(),
    });
  }
  // Exposes the same clear that the lifecycle runs at stop, so that pending connections can also
  // be dropped while the application keeps running.
  return { integrationService, clearIntegrationAuthFlowRuntime: () => integrationService.clear() };
}
