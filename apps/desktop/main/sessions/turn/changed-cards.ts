import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { fieldsOf, recordsOf, textOf } from '@ostral/core/json/loose-values';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { quoteName } from '@ostral/core/text/quoted-text';
import { timeOfChange } from '@ostral/core/text/time-of-change';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import type { News } from './changed-records';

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
): OstralContextBlock[] {
  const changes = services.actionCardService?.listUserChanges() ?? [];
  if (changes.length === 0) return [];
  const known = listKnownCards(session);
  const cards = changes
    .filter(({ id, changedAt }) => changedAt > (known.get(id) ?? changedAt))
    .map(({ id, fields, changedAt }) => `${id} (${fields.join(', ')}; last on ${timeOfChange(changedAt)})`);
  if (cards.length === 0) return [];
  const text = `The user has changed these action cards: ${cards.join(', ')}. What you know of one from before that is out of date, so look it up with list_action_cards, by its kind, before you rely on it.`;
  return [createOstralContextBlock('changed_cards', text)];
}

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

const NO_NEWS: News = { contextBlocks: [], onTold() {} };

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
): Promise<News> {
  const { toldEndedCards: told = [] } = session;
  const known = [...listOpenCards(session)].filter(([id]) => !told.includes(id));
  if (known.length === 0 || !services.actionCardService) return NO_NEWS;
  const listing = services.actionCardService
    .listCards(session.workspace.id, OPEN_STATUSES)
    .catch((error: unknown) => void log.warn('Failed to look for action cards that have ended:', error));
  const open = await withDeadline(listing, PATIENCE_MS);
  if (!open) return NO_NEWS;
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
