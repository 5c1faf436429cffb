/*
 * Describes where a chat message goes, either into an existing chat or to the members of a new
 * conversation, told apart by `mode`. The schemas check data from outside, the two builders make
 * the same shapes in code, and the two readers take the ids back out. The recipient and chat
 * shapes are exported separately so that a channel can extend or recombine them.
 */
import { z } from 'zod';

const id = z.string().trim().min(1);
const name = z.string().trim().optional();

/**
 * Strict, so an unknown key fails the parse instead of being dropped.
 */
export const messagingRecipientRef = z.strictObject({ id, displayName: name });

/** A new conversation is one, however many it has in it. */
export const conversationMembers = <Recipient extends typeof messagingRecipientRef>(recipient: Recipient) =>
  z
    .array(recipient)
    .min(1)
    .describe(
      'Several share one group chat, where each sees the others, often with their phone numbers, and all replies. To write to each of them alone, create a card for each.',
    );

export const existingChatDestinationSchema = z.strictObject({
  mode: z.literal('existing_chat'),
  chatId: id,
  label: name,
});

export const messagingDestination = z.discriminatedUnion('mode', [
  existingChatDestinationSchema,
  z.strictObject({
    mode: z.literal('new_conversation'),
    recipients: conversationMembers(messagingRecipientRef),
  }),
]);

export type MessagingRecipientRef = z.infer<typeof messagingRecipientRef>;
export type MessagingDestination = z.infer<typeof messagingDestination>;

export function existingChatDestination(chatId: string, label?: string | null): MessagingDestination {
  // A blank label leaves the key out altogether, because spreading an empty string or undefined
  // adds nothing.
  return { mode: 'existing_chat', chatId: chatId.trim(), ...(label?.trim() && { label: label.trim() }) };
}

export function newConversationDestination(
  recipients: readonly MessagingRecipientRef[],
): MessagingDestination {
  // Nothing is parsed here: to fit the schema, the caller must pass at least one recipient, each
  // with an id that is not blank.
  return {
    mode: 'new_conversation',
    recipients: recipients.map(({ id, displayName }) => ({
      id: id.trim(),
      ...(displayName?.trim() && { displayName: displayName.trim() }),
    })),
  };
}

export function destinationChatId(destination: MessagingDestination): string | null {
  return destination.mode === 'existing_chat' ? destination.chatId : null;
}

export function destinationRecipientIds(destination: MessagingDestination): string[] {
  return destination.mode === 'new_conversation' ? destination.recipients.map(({ id }) => id) : [];
}
