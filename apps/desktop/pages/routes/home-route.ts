/*
 * Turns whatever was remembered as the home screen into a route of the home family, with "/home"
 * for anything that does not name one.
 */
import { matchWindowRoute, normalizeWindowRoute } from '@ostral/contract/routes/window-route';
import { isRecord } from '@ostral/core/json/is-record';

const HOME_KINDS = ['home', 'today', 'project', 'app', 'label'];

export function isHomeFamilyRoute(route: string): boolean {
  // A route that matches nothing yields an empty kind, which is not in the list.
  return HOME_KINDS.includes(matchWindowRoute(route)?.kind ?? '');
}

/** Older versions remembered the home route as a record. */
function routeOfRecord({ kind, id }: Record<string, unknown>): string | undefined {
  if (kind === 'today') return '/today';
  const hasId = kind === 'project' || kind === 'app' || kind === 'label';
  // The kind is made plural: a label with the id "x" becomes "/labels/x".
  return hasId && typeof id === 'string' ? `/${kind}s/${id}` : undefined;
}

export function resolveHomeRoute(remembered: unknown): string {
  const route = isRecord(remembered) ? routeOfRecord(remembered) : remembered;
  return typeof route === 'string' && isHomeFamilyRoute(route) ? normalizeWindowRoute(route) : '/home';
}
