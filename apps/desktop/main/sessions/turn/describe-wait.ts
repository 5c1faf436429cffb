import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';

export const describeTime = (time: number | string) =>
  new Date(time).toLocaleString('en-US', { dateStyle: 'full', timeStyle: 'long' });

/**
 * For a message that reaches the agent later than it was written. The agent would count its "tomorrow" from today, and take a
 * "yes" for the answer to its latest question, which the user had not seen.
 */
export function describeWait(writtenAt: number | string): OstralContextBlock {
  const text = `The message below was written on ${describeTime(writtenAt)} and has waited until now. So a day such as "tomorrow" counts from then, a "yes" or "the second one" is about what you had said by then, and what the user wrote later may have reached you first and still holds. Where it matters and is in doubt, ask.`;
  return createOstralContextBlock('waited', text);
}
