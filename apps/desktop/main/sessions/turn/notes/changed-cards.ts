import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { timeOfChange } from '@ostral/core/text/time-of-change';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import type { SessionContext } from '../../session-context';
import type { SessionInstance } from '../../session-instance';
import type { Note } from './note';

/**
 * When the agent drafted or last listed each card, in a chat or in the one that it was forked from. The answer to a change of
 * its own does not say what the user has changed. Of what a sub-agent has drafted, the agent knows from its report.
 */
function listKnownCards({ entries }: SessionInstance): Map<string, number> {
  const cards = new Map<string, number>();
  for (const entry of entries) {
    if (entry.type === 'system') continue;
    const since = new Date(entry.timestamp ?? Date.now()).getTime();
    for (const block of blocksOf(entry)) {
      if (block.type !== 'tool_result') continue;
      const text = toolResultText(block);
      const isList = !entry.parent_tool_use_id && text.includes('"action_card_list"');
      for (const [id] of text.matchAll(/actc_[\w-]+/g)) if (isList || !cards.has(id)) cards.set(id, since);
    }
  }
  return cards;
}

/** Without it, the agent would go on with its own draft, such as a sum that the user has corrected on the card. */
export function describeChangedCards(
  { services }: SessionContext,
  session: SessionInstance,
): Note | undefined {
  const changes = services.actionCardService?.listUserChanges() ?? [];
  if (changes.length === 0) return undefined;
  const known = listKnownCards(session);
  const cards = changes
    .filter(({ id, changedAt }) => changedAt > (known.get(id) ?? changedAt))
    .map(({ id, fields, changedAt }) => `${id} (${fields.join(', ')}; last on ${timeOfChange(changedAt)})`);
  if (cards.length === 0) return undefined;
  const text = `The user has changed these action cards: ${cards.join(', ')}. What you know of one from before that is out of date, so look it up with list_action_cards, by its kind, before you rely on it.`;
  return { contextBlocks: [createOstralContextBlock('changed_cards', text)] };
}
