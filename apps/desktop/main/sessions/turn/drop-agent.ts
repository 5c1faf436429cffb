import type { SessionInstance } from '../session-instance';

/** Ends the session's agent, so that the next turn launches a fresh one. */
export function dropAgent(session: SessionInstance): void {
  session.agent?.dispose();
  session.agent = null;
  session.lastAdditionalServers = undefined;
}
