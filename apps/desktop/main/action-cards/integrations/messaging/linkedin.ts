/*
 * Defines two LinkedIn cards, one that sends a message and one that sends a connection request.
 * Both share the account kind and build their hooks with `chatHooks`, but differ in how recipients
 * are resolved. Messages can go to an existing chat and go out through `unipileSend`; invitations
 * have neither a chat id check nor a context reader, and call their own tool.
 */
import { defineIntegration } from '@ostral/action-cards-core/integration';
import {
  LINKEDIN_PROVIDER_ID_PATTERN,
  linkedinInviteParamsSchema,
  linkedinSendParamsSchema,
} from '@ostral/action-cards-core/params/linkedin';
import { destinationRecipientIds } from '@ostral/action-cards-core/params/messaging-destination';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { accountTools, unroutedSend } from '../account-tools';
import { type ChatPlatform, chatHooks } from './chat-hooks';
import { nameInvitees, normalizeNewConversationForSend } from './linkedin-recipients';
import { existingChatFetcher, unipileSend } from './unipile-chat';

const LINKEDIN_DOMAIN = 'linkedin.com';

/**
 * Returns the reason for a refusal, or null. Each mistake gets its own advice: a provider id
 * belongs under `recipients`, whereas a profile URL must first be resolved to one.
 */
function rejectInvalidChatId(chatId: string): string | null {
  if (LINKEDIN_PROVIDER_ID_PATTERN.test(chatId))
    return `chatId "${chatId}" looks like a LinkedIn provider_id, not a chat_id. Use a chat_id from linkedin_list_chats, or switch to \`destination.mode = "new_conversation"\` with this provider_id under \`recipients\`.`;
  if (chatId === 'self')
    return 'chatId "self" is not a valid LinkedIn chat. Use a chat_id from linkedin_list_chats.';
  // The `/in/` test also catches a profile path that was pasted without its domain, such as
  // `/in/bo`.
  if (chatId.includes(LINKEDIN_DOMAIN) || chatId.includes('/in/'))
    return `chatId "${chatId}" looks like a profile URL, not a chat_id. Use a chat_id from linkedin_list_chats, or call linkedin_get_profile to resolve the URL to a provider_id and start a new_conversation.`;
  return null;
}

/**
 * The destination schema is taken out of the send parameters, so the hooks and the card validate
 * against the same rules.
 */
const messages: ChatPlatform = {
  kind: 'linkedin_send',
  accountKind: 'linkedin',
  destinationSchema: linkedinSendParamsSchema.shape.destination,
  rejectChatId: rejectInvalidChatId,
  resolveRecipients: normalizeNewConversationForSend,
  resolvesOnSwitch: true,
  contextFetcher: existingChatFetcher({
    tool: 'linkedin_get_messages',
    idKeys: ['sender_id'],
    nameKeys: ['sender_name', 'sender', 'from'],
    stripJidSuffix: false,
  }),
};

export const linkedinSendIntegration = defineIntegration({
  ...chatHooks(messages),
  paramsSchema: linkedinSendParamsSchema,
  onExecute: unipileSend('linkedin', { recordsThread: false }),
});

const invitations: ChatPlatform = {
  kind: 'linkedin_invite',
  accountKind: 'linkedin',
  destinationSchema: linkedinInviteParamsSchema.shape.destination,
  resolveRecipients: nameInvitees,
  resolvesOnSwitch: true,
};

export const linkedinInviteIntegration = defineIntegration({
  ...chatHooks(invitations),
  paramsSchema: linkedinInviteParamsSchema,
  // Without an account there is nothing to route to, so the method returns before any tool is
  // called. Only the first recipient is invited. An empty message is left out of the arguments
  // altogether, as spreading an empty string adds no key.
  async onExecute({ destination, message }, { mcp, accountSlug }) {
    if (!accountSlug) return unroutedSend(invitations.kind);
    return accountTools(mcp, invitations.accountKind, accountSlug).send(
      'linkedin_send_invitation',
      { provider_id: destinationRecipientIds(destination)[0], ...(message && { message }) },
      ({ invitation_id }) => ({ vendorId: trimmedText(invitation_id) }),
    );
  },
});
