/*
 * Shows the routed session as a task's thread when its location says it was opened from home, and
 * as an ordinary session otherwise.
 */
import type { WindowRouteMatch } from '@ostral/contract/routes/window-route';
import { useLocation } from '../routes/navigation';
import { SessionPage } from './session-page';

export function SessionScreen({ match }: { match: Extract<WindowRouteMatch, { kind: 'session' }> }) {
  const isTaskThread = useLocation(({ origin }) => origin.fromKind === 'home');
  return <SessionPage sessionId={match.sessionId} isTaskThread={isTaskThread} />;
}
