/*
 * Reads one Twitter conversation and turns its events into the message list and label that a card
 * shows. Senders are named by matching event ids against the users included in the same answer, so
 * no further lookups are made.
 */
import type { ThreadContext } from '@ostral/action-cards-core/action-card';
import type { ContextMessage } from '@ostral/action-cards-core/context-message';
import { fieldsOf, listOf, textOf } from '@ostral/core/json/loose-values';
import { toIso } from '@ostral/core/text/to-iso';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import type { AccountTools } from '../account-tools';
import { contextBody, MAX_CONTEXT_MESSAGES } from '../thread-context';

/** More than are shown, since not every event is a message. */
const EVENTS_READ = 10;

export function twitterSenderName(user: unknown): string | undefined {
  const { username, name } = fieldsOf(user);
  const handle = trimmedText(username);
  return handle ? `@${handle}` : trimmedText(name);
}

export async function readTwitterThread(
  { chatId }: { chatId: string },
  tools: AccountTools,
): Promise<ThreadContext> {
  const { data, includes, self_id } = fieldsOf(
    await tools.read('twitter_get_dm_conversation', { dm_conversation_id: chatId, max_results: EVENTS_READ }),
  );
  const selfId = trimmedText(self_id);
  const users = listOf(fieldsOf(includes).users).map((user) => ({
    id: trimmedText(fieldsOf(user).id),
    name: twitterSenderName(user),
  }));

  const messages = listOf(data).flatMap((event): ContextMessage[] => {
    const { event_type, sender_id, text, created_at } = fieldsOf(event);
    const senderId = trimmedText(sender_id);
    const body = contextBody(textOf(text));
    // An event without a type is accepted as a message, but one of another type, without a sender
    // or without text is dropped.
    if ((event_type && event_type !== 'MessageCreate') || !senderId || !body) return [];
    const senderName = users.find(({ id }) => id === senderId)?.name ?? null;
    return [
      {
        senderId,
        senderName,
        body,
        timestamp: toIso(textOf(created_at)),
        ...(senderId === selfId && { fromSelf: true }),
      },
    ];
  });
  // The id of a conversation of two is made of theirs. In a group nobody's name stands for all.
  const pair = /^\d+-\d+$/.test(chatId) ? chatId.split('-') : [];
  // For the chat `1-2` read by user 1, only a named user 2 fits. A group id gives an empty pair,
  // so the label is null.
  const other = users.find(({ id = '', name }) => name && pair.includes(id) && id !== selfId);
  // The cut comes before the reversal, so the events that came first in the answer are kept and
  // end up last in the list.
  return {
    messages: messages.slice(0, MAX_CONTEXT_MESSAGES).reverse(),
    conversationLabel: other?.name ?? null,
  };
}
