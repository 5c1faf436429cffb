import type { ExecuteContext } from '@ostral/action-cards-core/hook-contexts';
import type { ExecuteResult } from '@ostral/action-cards-core/integration';
import { messagingAttachmentsSchema } from '@ostral/action-cards-core/params/attachments';
import {
  destinationChatId,
  destinationRecipientIds,
  messagingDestination,
} from '@ostral/action-cards-core/params/messaging-destination';
import { ok } from '@ostral/action-cards-core/result';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { z } from 'zod';
import { accountTools, unroutedSend } from '../account-tools';
import { attachmentArguments } from '../attachment-arguments';
import type { ChatPlatform } from './chat-hooks';
import { readUnipileThread, type UnipileBinding } from './unipile-context';

export function chatParamsSchema(destinationDescription: string) {
  return z.object({
    destination: messagingDestination.describe(destinationDescription),
    message: z.string().default(''),
    attachments: messagingAttachmentsSchema.optional(),
  });
}

export function existingChatFetcher(binding: UnipileBinding): ChatPlatform['contextFetcher'] {
  return (destination, tools, account) =>
    destination.mode === 'existing_chat'
      ? () => readUnipileThread(binding, destination, tools, account)
      : undefined;
}

/**
 * Names the recipients that the agent left unnamed. A failed lookup only leaves one as it was, and so does one that took
 * the id for a phone number or a user name: the send would take it for somebody else's.
 */
export function displayNameLookup(tool: string, idArgument: string): ChatPlatform['resolveRecipients'] {
  return async (recipients, tools) =>
    ok(
      await Promise.all(
        recipients.map(async ({ id, displayName }) => {
          if (displayName) return { id, displayName };
          const user = fieldsOf(await tools.lookUp(tool, { [idArgument]: id }));
          const name = trimmedText(user.name) ?? trimmedText(user.display_name);
          return name && String(user.provider_id ?? id).trim() === id
            ? { id, displayName: name, confirmedName: name }
            : { id };
        }),
      ),
    );
}

type UnipilePlatform = 'instagram' | 'linkedin' | 'telegram' | 'whatsapp';

interface UnipileSendOptions {
  /** The backend can watch this platform's chats for a reply. */
  recordsThread: boolean;
  recipientId?: (id: string) => string;
}

export function unipileSend(
  platform: UnipilePlatform,
  { recordsThread, recipientId = (id) => id }: UnipileSendOptions,
) {
  return async (
    { destination, message, attachments }: z.infer<ReturnType<typeof chatParamsSchema>>,
    { mcp, accountSlug, actionCardId }: ExecuteContext,
  ): Promise<ExecuteResult> => {
    if (!accountSlug) return unroutedSend(`${platform}_send`);
    const chatId = destinationChatId(destination);
    const to = chatId
      ? { chat_id: chatId }
      : { attendees_ids: destinationRecipientIds(destination).map(recipientId) };
    return accountTools(mcp, platform, accountSlug).send(
      `${platform}_${chatId ? 'send_message' : 'start_chat'}`,
      { ...to, text: message, ...attachmentArguments(actionCardId, attachments) },
      (answer) => {
        const messageId = trimmedText(answer.message_id);
        const threadId = trimmedText(answer.chat_id) ?? chatId ?? undefined;
        return {
          vendorId: messageId ?? (chatId ? undefined : threadId),
          messageId,
          ...(recordsThread && { threadId }),
        };
      },
    );
  };
}
