import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { quoteName } from '@ostral/core/text/quoted-text';
import { timeForAgent } from '@ostral/core/text/time-for-agent';
import type { UserEntry } from '@ostral/core/transcript/session-entry';
import type { SessionInstance } from '../../session-instance';
import type { SessionTurnRequest } from '../turn-request';
import type { Note } from './note';

/** The row itself is as old as the latest attempt to send it. */
export const whenWritten = ({ writtenAt, timestamp }: UserEntry) => writtenAt ?? timestamp;

/**
 * For a message that reaches the agent later than it was written. It would take a "yes" for the answer to its latest question,
 * which the user had not seen.
 */
export function describeWait(
  { workingDirectory }: SessionInstance,
  { writtenAt, writtenIn }: Pick<SessionTurnRequest, 'writtenAt' | 'writtenIn'>,
): Note | undefined {
  if (!writtenAt) return undefined;
  const isElsewhere = writtenIn && writtenIn !== workingDirectory;
  const place = isElsewhere
    ? ` This chat worked in the folder ${quoteName(writtenIn)} then, and the message is most likely meant for what is there, not in the present working directory: then use full paths, and first read and follow that folder's own CLAUDE.md, if it has one. If the folder is gone, the user may have moved it. Where you are in doubt, ask before you change a file.`
    : '';
  const text = `The message below was written on ${timeForAgent(writtenAt)} and has waited until now. So a "yes" or "the second one" is about what you had said by then, and what the user wrote later may have reached you first and still holds. Where it matters and is in doubt, ask.${place}`;
  return { contextBlocks: [createOstralContextBlock('waited', text)] };
}
