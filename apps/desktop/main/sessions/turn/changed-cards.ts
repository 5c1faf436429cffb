import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { timeOfChange } from './changed-files';

/** The cards that the agent has drafted or listed in a chat, or in the one that it was forked from. */
function listKnownCards({ entries }: SessionInstance): Set<string> {
  const results = entries.flatMap(blocksOf).filter((block) => block.type === 'tool_result');
  return new Set(results.flatMap((result) => toolResultText(result).match(/actc_[\w-]+/g) ?? []));
}

/** Without it, the agent would go on with its own draft, such as a sum that the user has corrected on the card. */
export function describeChangedCards(
  { services }: SessionContext,
  session: SessionInstance,
): OstralContextBlock[] {
  const changes = services.actionCardService?.listUserChanges() ?? [];
  if (changes.length === 0) return [];
  const known = listKnownCards(session);
  const cards = changes
    .filter(({ id }) => known.has(id))
    .map(({ id, fields, changedAt }) => `${id} (${fields.join(', ')}; last on ${timeOfChange(changedAt)})`);
  if (cards.length === 0) return [];
  const text = `The user has changed these action cards: ${cards.join(', ')}. What you know of one from before that is out of date, so look it up with list_action_cards, by its kind, before you rely on it.`;
  return [createOstralContextBlock('changed_cards', text)];
}
