import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { stopSessionTurnProcessing } from './stop-turn';

/** Ends a running turn with no follow-up, as when its session is archived, deleted or signed out. */
export function abandonTurn(context: SessionContext, session: SessionInstance): Promise<void> {
  return stopSessionTurnProcessing(context, session, { silent: true, drainQueue: false });
}
