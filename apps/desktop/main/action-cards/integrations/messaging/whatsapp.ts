/*
 * Sets up sending WhatsApp messages from a card, with the chat's recent messages as context.
 * `chatHooks` receives the platform's description, and `unipileSend` carries out the send. A new
 * conversation with a single recipient is first looked up among the listed chats, so that earlier
 * messages with that person can be shown. That lookup affects the context alone: the send still
 * goes to the recipients.
 */
import { defineIntegration } from '@ostral/action-cards-core/integration';
import {
  type MessagingRecipientRef,
  messagingDestination,
} from '@ostral/action-cards-core/params/messaging-destination';
import {
  JID_SUFFIX,
  normalizeWhatsappRecipientId,
  rejectInvalidWhatsappChatId,
} from '@ostral/action-cards-core/params/whatsapp-target';
import { fieldsOf, listOf, textOf } from '@ostral/core/json/loose-values';
import type { AccountTools } from '../account-tools';
import { emptyThreadContext } from '../thread-context';
import { type ChatPlatform, chatHooks } from './chat-hooks';
import { chatParamsSchema, unipileSend } from './unipile-chat';
import { digitsOf, readUnipileThread, type UnipileBinding } from './unipile-context';

/**
 * A direct chat beyond this many listed ones is not found, and the card then shows an empty
 * context.
 */
const WHATSAPP_CHAT_SCAN_LIMIT = 50;
const ONE_TO_ONE_CHAT = 0;

/**
 * The name keys end with the sender's id, so a message without a name is shown under its number.
 */
const MESSAGES: UnipileBinding = {
  tool: 'whatsapp_get_messages',
  idKeys: ['sender_id', 'from'],
  nameKeys: ['sender_name', 'sender', 'from', 'sender_id'],
  stripJidSuffix: true,
};

/** Only by the whole number that the send uses: the same digits under another country code are somebody else's. */
async function findDirectChat([only, ...others]: MessagingRecipientRef[], tools: AccountTools) {
  // With no recipient or with several there is no single direct chat to look for.
  if (!only || others.length > 0) return undefined;
  const recipientId = normalizeWhatsappRecipientId(only.id);
  // The search below compares phone digits, so it is skipped for an id that does not normalize to
  // the phone form.
  if (!recipientId.endsWith(JID_SUFFIX)) return undefined;

  const listed = await tools.lookUp('whatsapp_list_chats', { limit: WHATSAPP_CHAT_SCAN_LIMIT });
  // Both sides are reduced to digits, which makes "+49 151 1234567" equal to an id that starts
  // with 491511234567. Group chats are left out by their type, and a chat without an id could not
  // be read.
  const chat = listOf(fieldsOf(listed).items)
    .map(fieldsOf)
    .find(
      ({ id, type, attendee_public_identifier: phone }) =>
        type === ONE_TO_ONE_CHAT && textOf(id) && digitsOf(textOf(phone)) === digitsOf(recipientId),
    );
  return chat && { chatId: textOf(chat.id) };
}

const whatsapp: ChatPlatform = {
  kind: 'whatsapp_send',
  accountKind: 'whatsapp',
  destinationSchema: messagingDestination,
  rejectChatId: rejectInvalidWhatsappChatId,
  // Unlike `existingChatFetcher`, this returns a fetcher for a new conversation too, and the
  // search for a chat runs when the fetcher does.
  contextFetcher: (destination, tools, account) => async () => {
    const chat =
      destination.mode === 'existing_chat'
        ? destination
        : await findDirectChat(destination.recipients, tools);
    return chat ? readUnipileThread(MESSAGES, chat, tools, account) : emptyThreadContext();
  },
};

/**
 * The send normalizes ids with the same function as `findDirectChat`, so the context shown belongs
 * to the number that is messaged. Changing one without the other would break that.
 */
export const whatsappSendIntegration = defineIntegration({
  ...chatHooks(whatsapp),
  paramsSchema: chatParamsSchema(
    `Where the WhatsApp message will be sent. Use \`existing_chat\` with a chat_id from whatsapp_list_chats or whatsapp_get_messages, or \`new_conversation\` with recipient IDs of the form "{countrycode}{number}${JID_SUFFIX}" from whatsapp_check_number.`,
  ),
  onExecute: unipileSend('whatsapp', { recordsThread: true, recipientId: normalizeWhatsappRecipientId }),
});
