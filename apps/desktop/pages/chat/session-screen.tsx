/*
 * Connects the window's session route to the session page through the matched id.
 */
import type { WindowRouteMatch } from '@ostral/contract/routes/window-route';
import { SessionPage } from './session-page';

export function SessionScreen({ match }: { match: Extract<WindowRouteMatch, { kind: 'session' }> }) {
  return <SessionPage sessionId={match.sessionId} />;
}
