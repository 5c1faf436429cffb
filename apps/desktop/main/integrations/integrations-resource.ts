/*
 * Answers a page's two reads of connected-app data: the list for one workspace, and the details of
 * one account. Both parse their parameters before they enter `answer`, so malformed input rejects
 * the handler's promise, while a failed catalog fetch becomes a failed response of the
 * 'unavailable' kind. The details join two sources: the catalog gives state and labels, and
 * metadata kept under the workspace's folder gives the times.
 */
import type { IntegrationsResource } from '@ostral/contract/resources/integrations';
import { readDisplaySlug, toDisplaySlug } from '@ostral/core/integrations/display-slug';
import { endTurnSpan, failTurnSpan, startTurnSpan } from '@ostral/shared/agent/turn-timing';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { getIntegrationMeta } from '@ostral/shared/connectors/integration-meta';
import { z } from 'zod';
import type { BackendFetch } from '../backend/backend-fetch';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { Refusal } from '../ipc/refusal';
import { catalogItemToListItem, fetchCatalogItems, fetchIntegrationsCatalog } from './catalog-fetch';

const listParams = z.object({ workspaceId: z.string().min(1) });
const getParams = listParams.extend({ id: z.string().min(1) });

export function createIntegrationsHandler({
  backendFetch,
}: {
  backendFetch: BackendFetch;
}): ResourceHandlers<IntegrationsResource> {
  return {
    list: async (params) => {
      const { workspaceId } = listParams.parse(params);
      const step = startTurnSpan('ipc.integrations.list', undefined, { workspaceId: workspaceId.slice(-8) });
      const response = await answer('Failed to load integrations', 'unavailable', () =>
        fetchIntegrationsCatalog(backendFetch, workspaceId),
      );
      // `answer` turns a thrown error into a response, so the span's outcome has to be read from
      // `ok` and not from a catch.
      if (response.ok) endTurnSpan(step, { count: response.data.length });
      else failTurnSpan(step);
      return response;
    },

    get: async (params) => {
      const { workspaceId, id } = getParams.parse(params);
      // The id names one account and not just an app: 'notion-2' is read as slug 'notion' with
      // account index 1.
      const { slug, accountIndex } = readDisplaySlug(id);
      return answer('Failed to load integration', 'unavailable', async () => {
        const item = (await fetchCatalogItems(backendFetch, workspaceId)).find((app) => app.slug === slug);
        if (!item) throw new Refusal('resource_not_found', `Integration not found: ${id}`);
        // With 'notion' disconnected and 'notion-2' still there, asking for 'notion' finds no
        // account in a list that is not empty, so the status becomes 'available'. An app with no
        // accounts at all keeps its own status.
        const account = item.connectedAccounts.find((candidate) => candidate.accountIndex === accountIndex);
        // The app's own state is that of its other accounts.
        const isGone = !account && item.connectedAccounts.length > 0;
        // A workspace without a known folder only leaves both times undefined; the rest of the
        // details is still answered.
        const root = getWorkspaceByNameOrId(workspaceId)?.rootPath;
        const meta = root ? getIntegrationMeta(root, toDisplaySlug(slug, accountIndex)) : undefined;
        return {
          ...catalogItemToListItem(item),
          id,
          workspaceId,
          status: isGone ? 'available' : (account?.state ?? item.status),
          accountLabel: account?.label ?? account?.accountLabel ?? item.accountLabel,
          createdAt: meta?.connectedAt,
          lastTestedAt: meta?.lastUsedAt,
        };
      });
    },
  };
}
