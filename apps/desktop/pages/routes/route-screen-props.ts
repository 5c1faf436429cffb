import type { WindowRouteMatch } from '@ostral/contract/routes/window-route';

/** What a screen is given: its route, typed by kind. Where the user came from is in `useLocation`. */
export interface RouteScreenProps<Kind extends WindowRouteMatch['kind']> {
  match: WindowRouteMatch & { kind: Kind };
}
