import { markIntegrationUsed } from '@ostral/shared/connectors/integration-meta';
import { fetchIntegrationsCatalog } from '../../integrations/catalog-fetch';
import { IntegrationService } from '../../integrations/integration-service';
import { buildManagedMcpServers, isRetryableManagedCatalogError } from '../../integrations/managed-sources';
import { broadcast } from '../../ipc/broadcast';
import type { CoreServices } from './core';
import type { DesktopServices } from './desktop';
import type { SessionGroup } from './sessions';

export type IntegrationServices = ReturnType<typeof createIntegrationServices>;

/** The user's connected apps. */
export function createIntegrationServices(services: CoreServices & SessionGroup & DesktopServices) {
  const { host, lifecycle, sessionManager } = services;
  const integrationService = new IntegrationService({
    ...services,
    openUrl: (url) => host.shell.openExternal(url),
    broadcastConnectResolved: (resolution) => broadcast('INTEGRATION_CONNECT_RESOLVED', resolution),
  });
  sessionManager.connect({
    managedCatalog: { buildManagedMcpServers, isRetryableManagedCatalogError, fetchIntegrationsCatalog },
    markIntegrationUsed,
  });
  lifecycle.add({ name: 'pending app connections', stop: () => integrationService.clear() });
  return { integrationService, clearIntegrationAuthFlowRuntime: () => integrationService.clear() };
}
