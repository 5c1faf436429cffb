import { normalizeWindowRoute } from './window-route';

/** Older versions saved a window's page address, with the route in its query or its fragment. */
export function extractRouteFromLegacyUrl(url: string | null | undefined): string {
  const address = url && URL.canParse(url) ? new URL(url) : undefined;
  return normalizeWindowRoute(address?.searchParams.get('route') || address?.hash);
}

export function resolvePersistedWindowRoute(route: unknown, legacyUrl: string | null | undefined): string {
  return typeof route === 'string' ? normalizeWindowRoute(route) : extractRouteFromLegacyUrl(legacyUrl);
}
