/*
 * Gives the agent a note when its earlier work ended in a setback that was not a stop by the user.
 */
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { findRetryableTurn } from '@ostral/core/transcript/turns';
import { isUserStop } from '@ostral/shared/sessions/transcript/interruption';
import type { SessionInstance } from '../../session-instance';
import type { SessionTurnRequest } from '../turn-request';
import type { Note } from './note';

/** The engine tells the agent that the user refused the call at which the application ended. */
export function describeCutShort(
  { entries }: SessionInstance,
  { hasUserRow, turnId }: SessionTurnRequest,
): Note | undefined {
  // The user's message may already be among the entries, and only what lies before it counts as
  // earlier work. If it is at index 4, entries 0 to 3 are searched. Without a row, or where none
  // has the turn's id, own is -1 and all entries are searched.
  const own = hasUserRow ? entries.findIndex(({ uuid }) => uuid === turnId) : -1;
  const setback = findRetryableTurn(own < 0 ? entries : entries.slice(0, own))?.setback;
  if (!setback || isUserStop(setback)) return undefined;
  const text =
    'Your work before this was cut short, by a failure or because Ostral was closed. Where it ends with "[Request interrupted by user for tool use]", the user did nothing of the kind: the call or question before it was neither refused nor answered. What the user did refuse stays refused. Finish that work if what follows calls for it, and else tell the user that it is still to be done.';
  return { contextBlocks: [createOstralContextBlock('cut_short', text)] };
}
