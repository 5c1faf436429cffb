import type { ManagedCatalogPort, ManagedCatalogRequest, ManagedMcpServers } from '../ports';

const CATALOG_TTL_MS = 30_000;

interface CacheEntry {
  jwt: string;
  startedAt: number;
  catalog: Promise<ManagedMcpServers>;
}

const entriesByWorkspace = new Map<string, CacheEntry>();

/** Turns that start close together share one fetch. A failed one is never served again. */
export function getWorkspaceManagedCatalog(
  request: ManagedCatalogRequest,
  { build, now = Date.now }: { build: ManagedCatalogPort['buildManagedMcpServers']; now?: () => number },
): Promise<ManagedMcpServers> {
  const { workspaceId, jwt } = request;
  const cached = entriesByWorkspace.get(workspaceId);
  // The servers carry the token in their headers, so a new token needs a new build.
  if (cached?.jwt === jwt && now() - cached.startedAt < CATALOG_TTL_MS) return cached.catalog;

  const entry = { jwt, startedAt: now(), catalog: build(request) };
  entriesByWorkspace.set(workspaceId, entry);
  entry.catalog.catch(() => {
    if (entriesByWorkspace.get(workspaceId) === entry) entriesByWorkspace.delete(workspaceId);
  });
  return entry.catalog;
}

export function invalidateWorkspaceManagedCatalog(workspaceId: string): void {
  entriesByWorkspace.delete(workspaceId);
}
