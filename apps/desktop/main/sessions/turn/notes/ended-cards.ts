import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { fieldsOf, recordsOf, textOf } from '@ostral/core/json/loose-values';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { quoteName } from '@ostral/core/text/quoted-text';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import type { SessionContext } from '../../session-context';
import type { SessionInstance } from '../../session-instance';
import type { Note } from './note';

const PATIENCE_MS = 2000;

/** Those that the agent takes for open, with the title where it knows that. */
function listOpenCards({ entries }: SessionInstance): Map<string, string> {
  const open = new Map<string, string>();
  for (const entry of entries) {
    if (isSystemSubtypeEntry(entry, 'action_card_resolution')) open.delete(entry.action_card_id);
    if (entry.type === 'system' || entry.parent_tool_use_id) continue;
    for (const block of blocksOf(entry)) {
      const text = block.type === 'tool_result' ? toolResultText(block) : '';
      if (!text.includes('"action_card')) continue;
      const answer = fieldsOf(tryParseJson(text));
      for (const { id, status, title } of answer.type === 'action_card' ? [answer] : recordsOf(answer.cards))
        if (OPEN_STATUSES.some((each) => each === status))
          open.set(textOf(id), textOf(title) || (open.get(textOf(id)) ?? ''));
        else open.delete(textOf(id));
    }
  }
  return open;
}

/** As a chat keeps what its agent was told. */
const failureOf = (id: string) => `${id} failed`;

const nameCards = (cards: [id: string, title: string][]) =>
  cards.map(([id, title]) => (title ? `${id} (${quoteName(title)})` : id)).join(', ');

/**
 * Only the chat that drafted a card hears what became of it. Others know it too: a fork, one that has changed a draft of the
 * heartbeat, or one that looked whether the same was drafted before. They would go on saying that it waits for the user. And
 * of a send that failed, no chat hears at once, since the user may mend it on the card.
 */
export async function describeEndedCards(
  { services, log }: SessionContext,
  session: SessionInstance,
): Promise<Note | undefined> {
  const { toldEndedCards: told = [] } = session;
  const known = [...listOpenCards(session)].filter(([id]) => !told.includes(id));
  if (known.length === 0 || !services.actionCardService) return undefined;
  const listing = services.actionCardService
    .listCards(session.workspace.id, OPEN_STATUSES)
    .catch((error: unknown) => void log.warn('Failed to look for action cards that have ended:', error));
  const open = await withDeadline(listing, PATIENCE_MS);
  if (!open) return undefined;
  const ended = known.filter(([id]) => !open.some((card) => card.id === id));
  const failed = known.filter(
    ([id]) =>
      !told.includes(failureOf(id)) && open.some((card) => card.id === id && card.status === 'failed'),
  );
  const texts = [
    ended.length > 0 &&
      `Some action cards no longer wait for the user: since you last saw them they were sent or dismissed, or went with their chat. Before you speak of one, or go on from it, look up what became of it, and what it said in the end, with list_action_cards, by its kind and in all statuses: ${nameCards(ended)}`,
    failed.length > 0 &&
      `These action cards could not be sent, as the user sees there. Look up why with list_action_cards before you speak of one: ${nameCards(failed)}`,
  ].filter((text) => text !== false);
  return {
    contextBlocks: texts.map((text) => createOstralContextBlock('changed_cards', text)),
    onTold() {
      session.toldEndedCards = [...told, ...ended.map(([id]) => id), ...failed.map(([id]) => failureOf(id))];
    },
  };
}
