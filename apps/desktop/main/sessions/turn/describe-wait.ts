import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { timeForAgent } from '@ostral/core/text/time-for-agent';
import type { UserEntry } from '@ostral/core/transcript/session-entry';

/** The row itself is as old as the latest attempt to send it. */
export const whenWritten = ({ writtenAt, timestamp }: UserEntry) => writtenAt ?? timestamp;

/**
 * For a message that reaches the agent later than it was written. It would take a "yes" for the answer to its latest question,
 * which the user had not seen.
 */
export function describeWait(writtenAt: number | string): OstralContextBlock {
  const text = `The message below was written on ${timeForAgent(writtenAt)} and has waited until now. So a "yes" or "the second one" is about what you had said by then, and what the user wrote later may have reached you first and still holds. Where it matters and is in doubt, ask.`;
  return createOstralContextBlock('waited', text);
}
