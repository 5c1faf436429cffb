/*
 * Sets up Telegram messages as an action card kind. The platform description supplies the chat id
 * check, the recipient lookup and the reader for existing chats, which `chatHooks` turns into
 * hooks. The parameters schema and the send step are then added to the same definition.
 */
import { defineIntegration } from '@ostral/action-cards-core/integration';
import { messagingDestination } from '@ostral/action-cards-core/params/messaging-destination';
import { type ChatPlatform, chatHooks } from './chat-hooks';
import { chatParamsSchema, displayNameLookup, existingChatFetcher, unipileSend } from './unipile-chat';

const telegram: ChatPlatform = {
  kind: 'telegram_send',
  accountKind: 'telegram',
  destinationSchema: messagingDestination,
  // Only a leading `@` is refused, with advice that leads from the username to a provider id.
  // Other ids, such as `c1`, return null and go on.
  rejectChatId: (chatId) =>
    chatId.startsWith('@')
      ? `chatId "${chatId}" looks like a Telegram public username, not a chat_id. Use a chat_id from telegram_list_chats, or resolve the username with telegram_get_user and switch to \`destination.mode = "new_conversation"\` with the returned provider_id under \`recipients\`.`
      : null,
  resolveRecipients: displayNameLookup('telegram_get_user', 'identifier'),
  contextFetcher: existingChatFetcher({
    tool: 'telegram_get_messages',
    idKeys: ['sender_id'],
    nameKeys: ['sender_name', 'sender', 'from'],
    stripJidSuffix: false,
  }),
};

export const telegramSendIntegration = defineIntegration({
  ...chatHooks(telegram),
  paramsSchema: chatParamsSchema(
    'Where the Telegram message will be sent. Use `existing_chat` with a chat_id from telegram_list_chats or telegram_get_messages, or `new_conversation` with recipient provider IDs from telegram_get_user or telegram_search_contacts. Include displayName on each recipient when available.',
  ),
  onExecute: unipileSend('telegram', { recordsThread: true }),
});
