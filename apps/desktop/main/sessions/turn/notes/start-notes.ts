/*
 * Gathers the notes for one turn in two steps and joins them into a single note. startNotes makes
 * the quick ones at once and begins three look-ups; the finish function that it returns adds those
 * that need the state of the ready turn, and waits for all. The joined onTold must be called only
 * after the agent has the blocks, since the notes use it to record what need not be told again.
 */
import type { SessionContext } from '../../session-context';
import type { SessionInstance } from '../../session-instance';
import type { SessionRuntimeSourceSnapshot } from '../source-snapshot';
import type { SessionTurnRequest } from '../turn-request';
import { describeChangedCards } from './changed-cards';
import { describeChangedFiles } from './changed-files';
import { describeChangedRecords } from './changed-records';
import { describeCurrentTask } from './current-task';
import { describeCutShort } from './cut-short';
import { describeEndedCards } from './ended-cards';
import { describeFork } from './fork';
import { describeLostApps } from './lost-apps';
import { describeLostFolder } from './lost-folder';
import { describeLostWorkflows } from './lost-workflows';
import { describeMissingFiles } from './missing-files';
import { describeMissingServers } from './missing-servers';
import type { Note } from './note';
import { describeOpenRequests } from './open-requests';
import { describeResolvedEvents } from './resolved-events';
import { describeUnattended } from './unattended';
import { describeWait } from './wait';

/**
 * What finish needs and startNotes cannot know yet.
 */
interface ReadyTurn {
  servers: SessionRuntimeSourceSnapshot;
  codeModeEnabled: boolean;
  /** The chat's folder, where it is gone. */
  lostFolder?: string;
}

/**
 * What the agent hears beside the user's words, in this order. It is begun before the agent is ready, since some look-ups take
 * time, and finished once it is.
 */
export function startNotes(context: SessionContext, session: SessionInstance, request: SessionTurnRequest) {
  const known = [
    { contextBlocks: request.options.modelContextBlocks ?? [] },
    describeUnattended(session, request),
    describeOpenRequests(session),
    describeFork(session),
    describeCutShort(session, request),
    describeResolvedEvents(context, session),
  ];
  // These three are not awaited here, so they run side by side while the agent is made ready. Each
  // gives its reads two seconds at most.
  const currentTask = describeCurrentTask(context, session, request);
  const endedCards = describeEndedCards(context, session);
  const changedRecords = describeChangedRecords(context, session);

  async function finish({ servers, codeModeEnabled, lostFolder }: ReadyTurn): Promise<Note> {
    // Promise.all keeps the order of this list, whichever look-up ends first, but a single
    // rejection makes finish fail as a whole.
    const inOrder: (Note | undefined)[] = await Promise.all([
      ...known,
      currentTask,
      lostFolder ? describeLostFolder(session, lostFolder) : undefined,
      describeChangedFiles(context, session),
      describeMissingFiles(request),
      describeLostWorkflows(request),
      describeWait(session, request),
      describeChangedCards(context, session),
      endedCards,
      changedRecords,
      codeModeEnabled ? undefined : describeMissingServers(session, servers),
      codeModeEnabled ? undefined : describeLostApps(servers),
    ]);
    const notes = inOrder.filter((note) => note !== undefined);
    return {
      contextBlocks: notes.flatMap(({ contextBlocks }) => contextBlocks),
      // If the message does not get through, this is not called, and the notes keep their news for
      // a later turn.
      onTold() {
        for (const note of notes) note.onTold?.();
      },
    };
  }
  // The known notes stand first in finish, so this many blocks at the front of its result are
  // theirs. Two blocks from the request and one from a fork make 3.
  return { knownBlockCount: known.flatMap((note) => note?.contextBlocks ?? []).length, finish };
}
