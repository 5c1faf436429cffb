import { textOf } from '@ostral/core/json/loose-values';
import { type ActionCard, contextMessages } from './action-card';
import type { ContextMessage } from './context-message';

/** Slack's id of a message is also its time, in seconds. */
export function slackMessageTime(ts: string): string {
  const time = new Date(Number.parseFloat(ts) * 1000);
  return Number.isNaN(time.getTime()) ? ts : time.toISOString();
}

/** The message in whose thread a card posts its own. */
export function findThreadParent({
  params,
  context,
}: Pick<ActionCard, 'params' | 'context'>): ContextMessage | undefined {
  const time = slackMessageTime(textOf(params.threadTs));
  return contextMessages(context).find(({ timestamp }) => timestamp === time);
}
