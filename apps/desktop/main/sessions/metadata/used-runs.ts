import { getAllDraftFiles } from '@ostral/shared/config/draft-files';
import { getAllSessionDrafts } from '@ostral/shared/config/drafts';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { hasEditedFiles } from './edited-files';

async function listDrafters(
  { services }: SessionContext,
  runs: readonly SessionInstance[],
): Promise<(string | null)[]> {
  const workspaceIds = new Set(runs.map(({ workspace }) => workspace.id));
  const lists = [...workspaceIds].map((id) => services.actionCardService?.listDrafters(id) ?? []);
  return (await Promise.all(lists)).flat();
}

/**
 * Of the chats that automations and the heartbeat began, those with something of the user's: a flag, a share, the
 * beginnings of a message, a card to approve or that was sent, or files that they were given or have changed. One
 * that they wrote in, named or labelled is an ordinary chat by now. Rejects when the cards are not known.
 */
export async function findUsedRuns(
  context: SessionContext,
  runs: readonly SessionInstance[],
): Promise<SessionInstance[]> {
  const begun = new Set([...getAllSessionDrafts().keys(), ...Object.keys(getAllDraftFiles())]);
  const drafters = await listDrafters(context, runs);
  const used: SessionInstance[] = [];
  for (const run of runs) {
    const { id, isFlagged, sharedUrl, sharedId, replyAwaitedUntil: hasSent } = run;
    const isKept = isFlagged || sharedUrl || sharedId || hasSent || begun.has(id) || drafters.includes(id);
    if (isKept || (await hasEditedFiles(run))) used.push(run);
  }
  return used;
}
