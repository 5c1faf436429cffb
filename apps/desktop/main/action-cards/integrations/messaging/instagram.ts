/*
 * Sets up Instagram direct messages as an action card kind. One platform description holds the
 * destination schema, the chat id check, the recipient lookup and the reader for existing chats,
 * and `chatHooks` turns it into the card's hooks. The parameters schema and the send step are
 * supplied next to those hooks, not through the description.
 */
import { defineIntegration } from '@ostral/action-cards-core/integration';
import { messagingDestination } from '@ostral/action-cards-core/params/messaging-destination';
import { type ChatPlatform, chatHooks } from './chat-hooks';
import { chatParamsSchema, displayNameLookup, existingChatFetcher, unipileSend } from './unipile-chat';

const INSTAGRAM_DOMAIN = 'instagram.com';

function rejectChatId(chatId: string): string | null {
  if (chatId.startsWith('@'))
    return `chatId "${chatId}" looks like an Instagram username, not a chat_id. Use a chat_id from instagram_list_chats, or resolve the username with instagram_get_user and switch to \`destination.mode = "new_conversation"\` with the returned provider_id under \`recipients\`.`;
  if (chatId.includes(INSTAGRAM_DOMAIN))
    return `chatId "${chatId}" looks like an ${INSTAGRAM_DOMAIN} URL, not a chat_id. Use a chat_id from instagram_list_chats, or resolve the username portion via instagram_get_user.`;
  return null;
}

const instagram: ChatPlatform = {
  kind: 'instagram_send',
  accountKind: 'instagram',
  destinationSchema: messagingDestination,
  rejectChatId,
  resolveRecipients: displayNameLookup('instagram_get_user', 'username'),
  contextFetcher: existingChatFetcher({
    tool: 'instagram_get_messages',
    idKeys: ['sender_id'],
    nameKeys: ['sender_name', 'sender', 'from', 'sender_public_identifier'],
    stripJidSuffix: true,
  }),
};

export const instagramSendIntegration = defineIntegration({
  ...chatHooks(instagram),
  paramsSchema: chatParamsSchema(
    'Where the Instagram DM will be sent. Use `existing_chat` with a chat_id from instagram_list_chats or instagram_get_messages, or `new_conversation` with recipient provider IDs from instagram_get_user. Include displayName on each recipient when available.',
  ),
  onExecute: unipileSend('instagram', { recordsThread: false }),
});
