/*
 * Turns a text query into the catalog items that match it, reshaped as search results. The catalog
 * is fetched for the workspace, searchCatalog picks and orders the matches, and a failed fetch
 * rejects to the caller.
 */
import { toDisplaySlug } from '@ostral/core/integrations/display-slug';
import { searchCatalog } from '@ostral/core/integrations/search-catalog';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import type { IntegrationSearchItem } from '@ostral/shared/session-tools/session-scoped-tool-callbacks';
import type { ManagedCatalogPort } from '../ports';

/** The agent's search of the apps that the workspace could connect. */
export async function searchCatalogIntegrations(
  catalog: Pick<ManagedCatalogPort, 'fetchIntegrationsCatalog'>,
  backendFetch: BackendFetch,
  workspaceId: string,
  query: string,
): Promise<IntegrationSearchItem[]> {
  // searchCatalog answers a blank query with every item, so without this check the whole catalog
  // would come back.
  if (!query.trim()) return [];
  const items = await catalog.fetchIntegrationsCatalog(backendFetch, workspaceId);
  // A missing category becomes an empty description, and accounts in any state but 'connected' are
  // left out.
  return searchCatalog(items, query).map(
    ({ id, name, category = '', icon, hasOneAccount, connectedAccounts = [] }) => ({
      slug: id,
      name,
      description: category,
      ...(icon && { icon }),
      hasOneAccount,
      connected: connectedAccounts
        .filter(({ state }) => state === 'connected')
        .map(({ accountIndex }) => toDisplaySlug(id, accountIndex)),
    }),
  );
}
