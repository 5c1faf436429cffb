/*
 * Fetches a workspace's catalog from the backend and turns it into the tables that a chat needs to
 * reach the connected apps. `buildManagedMcpServers` drives it: a fetch with retries, then one
 * pass over the accounts of each app. The tables share one key, the account's display slug, which
 * also ends the address of its server. Apps of the local kind get labels and identities but no
 * server, and are listed by slug instead.
 */
import { withRetry } from '@ostral/core/async/with-retry';
import { toDisplaySlug } from '@ostral/core/integrations/display-slug';
import type { IntegrationCatalogItem } from '@ostral/core/integrations/integration';
import { offerGuides } from '@ostral/shared/skills/connector-skills';
import type { ManagedCatalogRequest, ManagedMcpServers } from '../session-runtime/ports';
import { existsHere } from './catalog-fetch';
import { readCatalog } from './catalog-schema';

/**
 * Counts all attempts, the first included.
 */
const CATALOG_FETCH_MAX_ATTEMPTS = 3;
/** A message waits for the catalog, and goes without the apps when it does not come. */
const CATALOG_FETCH_TIMEOUT_MS = 10_000;
const CATALOG_FETCH_BASE_DELAY_MS = 250;

/**
 * Keeps the status as a field, so that the retry rule can decide by number and need not read the
 * message.
 */
class ManagedCatalogFetchError extends Error {
  constructor(readonly status: number) {
    super(`Managed catalog fetch failed (${status})`);
  }
}

/**
 * `AbortSignal.timeout` aborts with an error of this name, which sets it apart from other network
 * failures.
 */
const isTimeout = (error: unknown) => error instanceof Error && error.name === 'TimeoutError';

/**
 * An error without an HTTP status, such as a refused connection, counts as passing. Of the
 * statuses, 429 and those from 500 up may be retried, while a 401 or 404 is final. A time-out also
 * passes here; the caller that must not retry it excludes it itself.
 */
export function isRetryableManagedCatalogError(error: unknown): boolean {
  return !(error instanceof ManagedCatalogFetchError) || error.status === 429 || error.status >= 500;
}

/** Where the backend serves one connected account, and how to be let in. */
export function managedMcpEndpoint(
  { backendUrl, jwt, workspaceId }: ManagedCatalogRequest,
  displaySlug: string,
) {
  return {
    url: `${backendUrl}/mcp/${encodeURIComponent(workspaceId)}/${encodeURIComponent(displaySlug)}`,
    headers: { Authorization: `Bearer ${jwt}` },
  };
}

async function fetchManagedCatalog({
  backendUrl,
  jwt,
  workspaceId,
}: ManagedCatalogRequest): Promise<IntegrationCatalogItem[]> {
  // The signal is made anew for each attempt and covers reading the body too, not just the wait
  // for the headers.
  const response = await fetch(`${backendUrl}/api/v1/catalog?workspaceId=${workspaceId}`, {
    headers: { Authorization: `Bearer ${jwt}` },
    signal: AbortSignal.timeout(CATALOG_FETCH_TIMEOUT_MS),
  });
  // `fetch` resolves for error statuses as well, so without this check an error page would be read
  // as a catalog.
  if (!response.ok) throw new ManagedCatalogFetchError(response.status);
  const catalog = await readCatalog(response);
  offerGuides(catalog.map(({ slug }) => slug));
  return catalog;
}

export async function buildManagedMcpServers({
  retryDelayMs = CATALOG_FETCH_BASE_DELAY_MS,
  ...request
}: ManagedCatalogRequest & { retryDelayMs?: number }): Promise<ManagedMcpServers> {
  const catalog = await withRetry(() => fetchManagedCatalog(request), {
    label: 'managed-catalog-fetch',
    maxAttempts: CATALOG_FETCH_MAX_ATTEMPTS,
    // After a time-out the message has waited long enough.
    shouldRetry: (error) => !isTimeout(error) && isRetryableManagedCatalogError(error),
    // With the default delay, attempt 1 is followed by a wait of 250 ms and attempt 2 by one of
    // 500 ms.
    delay: (attempt) => retryDelayMs * 2 ** (attempt - 1),
  });

  const managed: ManagedMcpServers = {
    servers: {},
    slugToProvider: {},
    serverBackendTypes: {},
    selfIdentities: {},
    accountLabels: {},
    localApps: catalog
      .filter((app) => app.backendType === 'local' && app.connectedAccounts.length > 0 && existsHere(app))
      .map(({ slug }) => slug),
  };
  for (const { slug, provider, backendType, connectedAccounts } of catalog) {
    // The default for `label` applies only when it is undefined; the account's own label then
    // stands in for it.
    for (const { accountIndex, accountLabel, label = accountLabel, selfIdentifiers } of connectedAccounts) {
      const key = toDisplaySlug(slug, accountIndex);
      // Explicit identifiers win over the label, and an account with neither gets no entry.
      if (selfIdentifiers?.length) managed.selfIdentities[key] = selfIdentifiers;
      else if (accountLabel) managed.selfIdentities[key] = [accountLabel];
      if (label) managed.accountLabels[key] = label;
      // The skip comes after the identity and label entries, which local accounts need as well.
      if (backendType === 'local') continue;

      managed.servers[key] = { type: 'http', ...managedMcpEndpoint(request, key) };
      managed.slugToProvider[key] = provider;
      managed.serverBackendTypes[key] = backendType ?? 'unknown';
    }
  }
  return managed;
}
