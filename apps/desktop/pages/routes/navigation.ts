import { splitWindowRoute } from '@ostral/contract/routes/route-text';
import {
  matchWindowRoute,
  normalizeWindowRoute,
  serializeWindowRouteMatch,
  type WindowRouteMatch,
} from '@ostral/contract/routes/window-route';
import { create } from 'zustand';
import { shallow } from 'zustand/shallow';

/** Where the user came from, for a screen's Back action. It is neither reported to the main process nor restored. */
export interface RouteOrigin {
  fromKind?: 'home' | 'dashboard' | 'project';
  /** A project id. */
  fromId?: string;
}

export interface RouteLocation {
  /** The canonical text, query included. */
  route: string;
  pathname: string;
  /** Null until the window has been given its first route. */
  match: WindowRouteMatch | null;
  origin: RouteOrigin;
}

/** A window has no address bar, so its location is plain state that stores and screens alike can read. */
export const useLocation = create<RouteLocation>(() => ({
  route: '/',
  pathname: '/',
  match: null,
  origin: {},
}));

/** Counts the calls of `navigate`, also those that lead to the screen which is shown already. */
export const useNavigations = create(() => ({ count: 0 }));

/** Shows a screen, given as a match or as a route text. A text that names no screen leads to the default route. */
export function navigate(target: WindowRouteMatch | string, origin: RouteOrigin = {}): void {
  const route = normalizeWindowRoute(typeof target === 'string' ? target : serializeWindowRouteMatch(target));
  const current = useLocation.getState();
  useNavigations.setState(({ count }) => ({ count: count + 1 }));
  if (route === current.route && shallow(origin, current.origin)) return;
  useLocation.setState({
    route,
    pathname: splitWindowRoute(route).pathname,
    match: matchWindowRoute(route),
    origin,
  });
}

/** For a screen whose subject has been deleted. The user may have gone on to another by then, which stays. */
export function leaveScreen(gone: WindowRouteMatch, next: WindowRouteMatch): void {
  if (useLocation.getState().route === normalizeWindowRoute(serializeWindowRouteMatch(gone))) navigate(next);
}

export function navigateToSession(sessionId: string, origin?: RouteOrigin): void {
  navigate({ kind: 'session', sessionId }, origin);
}

export function routedSessionId({ match }: RouteLocation): string | null {
  return match?.kind === 'session' ? match.sessionId : null;
}

export function useRouteMatch(): WindowRouteMatch | null {
  return useLocation((location) => location.match);
}

export function useRoutedSessionId(): string | null {
  return useLocation(routedSessionId);
}
