import { lostEngineFolder, newlyChosenFolder } from '../../session-runtime/local/sdk-cwd-integrity';
import type { SessionInstance } from '../session-instance';

/** Ends the session's agent, so that the next turn launches a fresh one. */
export function dropAgent(session: SessionInstance): void {
  session.agent?.dispose();
  session.agent = null;
  session.lastAdditionalServers = undefined;
}

/**
 * Call this before a conversation may be taken out of a folder that is gone: the engine there can start nothing, and would
 * go on writing where nobody reads. The same goes for a folder in place of which the user has chosen another.
 */
export function dropAgentOfFormerFolder(session: SessionInstance): void {
  const isElsewhere = newlyChosenFolder(session) && !session.agent?.holdsWork;
  if (lostEngineFolder(session) || isElsewhere) dropAgent(session);
}
