import { fail, ok } from '@ostral/contract/envelope';
import type { IntegrationsResource } from '@ostral/contract/resources/integrations';
import { readDisplaySlug } from '@ostral/core/integrations/display-slug';
import { endTurnSpan, failTurnSpan, startTurnSpan } from '@ostral/shared/agent/turn-timing';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { getIntegrationMeta } from '@ostral/shared/connectors/integration-meta';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import type { BackendFetch } from '../backend/backend-fetch';
import { failureMessage } from '../ipc/failure-message';
import type { ResourceHandlers } from '../ipc/handlers';
import { catalogItemToListItem, fetchCatalogItems, fetchIntegrationsCatalog } from './catalog-fetch';

const listParams = z.object({ workspaceId: z.string().min(1) });
const getParams = listParams.extend({ id: z.string().min(1) });

const unavailable = (error: unknown, fallback: string) =>
  fail('provider_unavailable', failureMessage(error, fallback), { kind: 'retry', backoff: true });

export function createIntegrationsHandler({
  backendFetch,
}: {
  backendFetch: BackendFetch;
}): ResourceHandlers<IntegrationsResource> {
  return {
    list: async (params) => {
      const { workspaceId } = listParams.parse(params);
      const step = startTurnSpan('ipc.integrations.list', undefined, { workspaceId: workspaceId.slice(-8) });
      try {
        const items = await fetchIntegrationsCatalog(backendFetch, workspaceId);
        endTurnSpan(step, { count: items.length });
        return ok(items);
      } catch (error) {
        failTurnSpan(step);
        ipcLog.warn('Failed to load integrations:', error);
        return unavailable(error, 'Failed to load integrations');
      }
    },

    get: async (params) => {
      const { workspaceId, id } = getParams.parse(params);
      const { slug, accountIndex } = readDisplaySlug(id);
      try {
        const item = (await fetchCatalogItems(backendFetch, workspaceId)).find((app) => app.slug === slug);
        if (!item) return fail('resource_not_found', `Integration not found: ${id}`);
        const account = item.connectedAccounts.find((candidate) => candidate.accountIndex === accountIndex);
        const root = getWorkspaceByNameOrId(workspaceId)?.rootPath;
        const meta = root ? getIntegrationMeta(root, slug) : undefined;
        return ok({
          ...catalogItemToListItem(item),
          id,
          workspaceId,
          status: account?.state ?? item.status,
          accountLabel: account?.label ?? account?.accountLabel ?? item.accountLabel,
          createdAt: meta?.connectedAt,
          lastTestedAt: meta?.lastUsedAt,
        });
      } catch (error) {
        return unavailable(error, 'Failed to load integration');
      }
    },
  };
}
