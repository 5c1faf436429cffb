/** A route's query, with the last value of each name. */
export type RouteSearch = Readonly<Record<string, unknown>>;

/**
 * The length check keeps a lone `/` whole. One slash goes per call, so `/a//` becomes `/a/`.
 */
function withoutTrailingSlash(text: string): string {
  return text.length > 1 && text.endsWith('/') ? text.slice(0, -1) : text;
}

/**
 * Gives text that starts with `/`, or null for blank input. ` #sessions/ ` is trimmed, loses its
 * `#`, gains a slash in front and ends as `/sessions`.
 */
export function prepareWindowRouteCandidate(route: string | null | undefined): string | null {
  const trimmed = route?.trim();
  if (!trimmed) return null;
  const text = trimmed.replace(/^#/, '');
  return withoutTrailingSlash(text.startsWith('/') ? text : `/${text}`);
}

export function splitWindowRoute(route: string): { pathname: string; searchParams: URLSearchParams } {
  const mark = route.indexOf('?');
  // The slash is cut here again because in `/sessions/a/?tab=1` it was not at the end of the whole
  // text.
  return {
    pathname: withoutTrailingSlash(mark < 0 ? route : route.slice(0, mark)),
    searchParams: new URLSearchParams(mark < 0 ? '' : route.slice(mark)),
  };
}

export function routeWithSingleSearchParam(pathname: string, key: string, value: string): string {
  return `${pathname}?${new URLSearchParams({ [key]: value })}`;
}

export function readRouteSearchString(search: RouteSearch | undefined, key: string): string | undefined {
  const value = search?.[key];
  return typeof value === 'string' && value !== '' ? value : undefined;
}
