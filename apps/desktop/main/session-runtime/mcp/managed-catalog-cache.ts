import { withDeadline } from '@ostral/core/async/with-deadline';
import type { ManagedCatalogPort, ManagedCatalogRequest, ManagedMcpServers } from '../ports';

const CATALOG_TTL_MS = 30_000;
/** How long a message waits that a user has sent. */
const USER_WAIT_MS = 1500;
/** With nothing to go on with, the agent would take the user's apps for missing: at start, or just after a connect. */
const FIRST_WAIT_MS = 5000;

interface CacheEntry {
  jwt: string;
  startedAt: number;
  catalog: Promise<ManagedMcpServers>;
}

interface CatalogSource {
  build: ManagedCatalogPort['buildManagedMcpServers'];
  now?: () => number;
}

const entriesByWorkspace = new Map<string, CacheEntry>();
const lastKnownByWorkspace = new Map<string, { jwt: string; catalog: ManagedMcpServers }>();
const failuresByWorkspace = new Map<string, { jwt: string; failedAt: number; error: unknown }>();

/** Turns that start close together share one fetch. A failed one is never served again. */
export function getWorkspaceManagedCatalog(
  request: ManagedCatalogRequest,
  { build, now = Date.now }: CatalogSource,
): Promise<ManagedMcpServers> {
  const { workspaceId, jwt } = request;
  const cached = entriesByWorkspace.get(workspaceId);
  // The servers carry the token in their headers, so a new token needs a new build.
  if (cached?.jwt === jwt && now() - cached.startedAt < CATALOG_TTL_MS) return cached.catalog;

  const entry = { jwt, startedAt: now(), catalog: build(request) };
  entriesByWorkspace.set(workspaceId, entry);
  entry.catalog.then(
    (catalog) => {
      if (entriesByWorkspace.get(workspaceId) !== entry) return;
      lastKnownByWorkspace.set(workspaceId, { jwt, catalog });
      failuresByWorkspace.delete(workspaceId);
    },
    () => {
      if (entriesByWorkspace.get(workspaceId) === entry) entriesByWorkspace.delete(workspaceId);
    },
  );
  return entry.catalog;
}

/** For a turn that a user waits for: a backend that is slow or down holds up one message in 30 seconds, and briefly. */
export async function getManagedCatalogSoon(
  request: ManagedCatalogRequest,
  { build, now = Date.now }: CatalogSource,
): Promise<ManagedMcpServers> {
  const { workspaceId, jwt } = request;
  let failure = failuresByWorkspace.get(workspaceId);
  if (failure?.jwt !== jwt || now() - failure.failedAt >= CATALOG_TTL_MS) {
    const isFirst = failure?.jwt !== jwt && lastKnownByWorkspace.get(workspaceId)?.jwt !== jwt;
    try {
      const catalog = await withDeadline(
        getWorkspaceManagedCatalog(request, { build, now }),
        isFirst ? FIRST_WAIT_MS : USER_WAIT_MS,
      );
      if (catalog) return catalog;
      failure = { jwt, failedAt: now(), error: new Error('The app catalog did not come in time') };
    } catch (error) {
      failure = { jwt, failedAt: now(), error };
    }
    failuresByWorkspace.set(workspaceId, failure);
  }
  const known = lastKnownByWorkspace.get(workspaceId);
  if (known?.jwt === jwt) return known.catalog;
  throw failure.error;
}

export function invalidateWorkspaceManagedCatalog(workspaceId: string): void {
  entriesByWorkspace.delete(workspaceId);
  lastKnownByWorkspace.delete(workspaceId);
  failuresByWorkspace.delete(workspaceId);
}
