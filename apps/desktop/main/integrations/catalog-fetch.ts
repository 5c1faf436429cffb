/*
 * Fetches a workspace's catalog of apps from the backend and shapes it for display as a list.
 * `fetchCatalogItems` returns the validated items for all platforms, or throws when the request is
 * refused. `fetchIntegrationsCatalog` then filters, sorts and maps them. The filter has to run
 * before the mapping, because a list item no longer has a `platform`.
 */
import type { IntegrationCatalogItem, IntegrationListItem } from '@ostral/core/integrations/integration';
import { readBackendError } from '../backend/backend-envelope';
import type { BackendFetch } from '../backend/backend-fetch';
import { resolveBundledIntegrationLogo } from '../sessions/tool-display/integration-logos';
import { readCatalog } from './catalog-schema';

const PLATFORM_MAP = new Map<string, NodeJS.Platform>([
  ['macos', 'darwin'],
  ['windows', 'win32'],
  ['linux', 'linux'],
]);

/**
 * An item without a platform exists everywhere. One whose platform the map does not know exists
 * nowhere, since the lookup gives undefined.
 */
export function existsHere({ platform }: IntegrationCatalogItem): boolean {
  return !platform || PLATFORM_MAP.get(platform) === process.platform;
}

interface CatalogOptions {
  signal?: AbortSignal;
}

export async function fetchCatalogItems(
  backendFetch: BackendFetch,
  workspaceId: string,
  { signal }: CatalogOptions = {},
): Promise<IntegrationCatalogItem[]> {
  const response = await backendFetch(`/api/v1/catalog?workspaceId=${encodeURIComponent(workspaceId)}`, {
    signal,
  });
  if (response.ok) return readCatalog(response);
  const { code, message } = await readBackendError(response);
  // Only the user can mend their own list of apps, so they have to hear what is wrong with it.
  const advice = code === 'invalid_connectors' ? `. ${message}` : '';
  throw new Error(`Catalog fetch failed: ${response.status}${advice}`);
}

export function catalogItemToListItem(item: IntegrationCatalogItem): IntegrationListItem {
  const {
    slug,
    backendType,
    tagline,
    accountLabel,
    hasOneAccount,
    recommendedAction,
    diagnosticsSummary,
    connectedAccounts,
  } = item;
  // A `backendType` other than 'mcp' or 'local', or none at all, becomes 'api'. A missing icon
  // falls back to the bundled logo. Optional fields without a value are left out altogether.
  return {
    id: slug,
    name: item.name,
    provider: item.provider,
    icon: item.icon || (resolveBundledIntegrationLogo(slug) ?? ''),
    status: item.status,
    category: item.category,
    keywords: item.keywords,
    type: backendType === 'mcp' || backendType === 'local' ? backendType : 'api',
    ...(tagline && { tagline }),
    ...(accountLabel && { accountLabel }),
    ...(hasOneAccount && { hasOneAccount }),
    ...(recommendedAction && { recommendedAction }),
    ...(diagnosticsSummary ? { diagnosticsSummary } : {}),
    ...(connectedAccounts.length > 0 && { connectedAccounts }),
  };
}

/** The apps that exist on this system: those in use first, then those that can still be connected. */
export async function fetchIntegrationsCatalog(
  backendFetch: BackendFetch,
  workspaceId: string,
  options?: CatalogOptions,
): Promise<IntegrationListItem[]> {
  // Everything but 'available' ranks first, failed setups included. The sort is stable, so the
  // backend's order remains within both groups: available, connected, available, degraded becomes
  // connected, degraded, available, available.
  const rank = ({ status }: IntegrationCatalogItem) => (status === 'available' ? 1 : 0);
  return (await fetchCatalogItems(backendFetch, workspaceId, options))
    .filter(existsHere)
    .sort((a, b) => rank(a) - rank(b))
    .map(catalogItemToListItem);
}
