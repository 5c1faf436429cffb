/*
 * Provides the pieces that chat cards on the Unipile messaging API are put together from: the
 * parameter schema, the context reader for an existing chat, the check of recipients' names and
 * the send. Context reading goes through a `UnipileBinding` to `readUnipileThread`, while sending
 * goes through `accountTools` to a tool whose name starts with the platform. The functions keep no
 * state; those that take a platform's settings return a hook that closes over them.
 */
import type { ExecuteContext } from '@ostral/action-cards-core/hook-contexts';
import type { ExecuteResult } from '@ostral/action-cards-core/integration';
import { messageWithFiles } from '@ostral/action-cards-core/params/attachments';
import {
  destinationChatId,
  destinationRecipientIds,
  messagingDestination,
} from '@ostral/action-cards-core/params/messaging-destination';
import { ok } from '@ostral/action-cards-core/result';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { z } from 'zod';
import { accountTools, unroutedSend } from '../account-tools';
import { attachmentArguments } from '../attachment-arguments';
import type { ChatPlatform } from './chat-hooks';
import { readUnipileThread, type UnipileBinding } from './unipile-context';

export function chatParamsSchema(destinationDescription: string) {
  return z.object({
    destination: messagingDestination.describe(destinationDescription),
    ...messageWithFiles,
  });
}

/**
 * Gives no fetcher for a new conversation, which has no chat to read yet. For an existing one it
 * returns a function, so nothing is read until that is called.
 */
export function existingChatFetcher(binding: UnipileBinding): ChatPlatform['contextFetcher'] {
  return (destination, tools, account) =>
    destination.mode === 'existing_chat'
      ? () => readUnipileThread(binding, destination, tools, account)
      : undefined;
}

/**
 * Asks the service who the recipients are, since the agent may have mixed up their ids. A failed lookup leaves one as it
 * was drafted. So does an answer for another id: the lookup can take a phone number or a user name, which the send would
 * not.
 */
export function displayNameLookup(tool: string, idArgument: string): ChatPlatform['resolveRecipients'] {
  return async (recipients, tools) =>
    ok(
      await Promise.all(
        recipients.map(async ({ id, displayName }) => {
          const user = fieldsOf(await tools.lookUp(tool, { [idArgument]: id }));
          // An answer without `provider_id` counts as a match, because the fallback is the id that
          // was asked for. If "123" was asked for and the answer says "456", the service's name is
          // dropped and the draft stays.
          const isRecipient = String(user.provider_id ?? id).trim() === id;
          const confirmedName = isRecipient
            ? (trimmedText(user.name) ?? trimmedText(user.display_name))
            : undefined;
          // A blank drafted name becomes undefined, so its key is left out. `confirmedName` is
          // there only when the service vouched for the name, which tells it apart from a merely
          // drafted one.
          return withoutUndefined({
            id,
            displayName: confirmedName ?? (displayName || undefined),
            confirmedName,
          });
        }),
      ),
    );
}

type UnipilePlatform = 'instagram' | 'linkedin' | 'telegram' | 'whatsapp';

interface UnipileSendOptions {
  /** The backend can watch this platform's chats for a reply. */
  recordsThread: boolean;
  /**
   * Turns a drafted id into the form that the send tool takes. Without it ids go out unchanged.
   */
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
    // A known chat id decides both the argument here and the tool below: `send_message` into that
    // chat, or `start_chat` with the recipients.
    const to = chatId
      ? { chat_id: chatId }
      : { attendees_ids: destinationRecipientIds(destination).map(recipientId) };
    return accountTools(mcp, platform, accountSlug).send(
      `${platform}_${chatId ? 'send_message' : 'start_chat'}`,
      { ...to, text: message, ...attachmentArguments(actionCardId, attachments) },
      (answer) => {
        const messageId = trimmedText(answer.message_id);
        const threadId = trimmedText(answer.chat_id) ?? chatId ?? undefined;
        // A new chat whose answer lacks a message id is identified by the chat: `{ chat_id: 'c9'
        // }` gives the `vendorId` 'c9'. In an existing chat that id was known beforehand and says
        // nothing about this message, so `vendorId` stays undefined.
        return {
          vendorId: messageId ?? (chatId ? undefined : threadId),
          messageId,
          ...(recordsThread && { threadId }),
        };
      },
    );
  };
}
