/*
 * Builds the function that loads the context of an iMessage card: recent messages with readable
 * senders, and a label for the conversation. The recipient text is resolved to a target, which
 * decides whether the label comes from the chat's members or from a single contact. The same
 * contacts then name the sender of each message.
 */
import type { ThreadContext } from '@ostral/action-cards-core/action-card';
import type { ContextMessage } from '@ostral/action-cards-core/context-message';
import type { IntegrationLogger } from '@ostral/action-cards-core/hook-contexts';
import { type ChatDbQuery, queryChatDb } from '@ostral/shared/imessage/chat-db';
import { type ChatMessage, readChatMessages } from '@ostral/shared/imessage/read-messages';
import { resolveIMessageTarget } from '@ostral/shared/imessage/targets';
import { readContactsTable } from '@ostral/shared/prompts/prompt-templates';
import { readChatParticipants } from './chat-db-reads';
import { type Contact, groupLabel, resolveRecipient } from './contact-names';

function toContextMessage(
  { fromSelf, handle, body, timestamp }: ChatMessage,
  contacts: Contact[],
): ContextMessage {
  if (fromSelf) return { senderId: null, senderName: 'You', body, timestamp, fromSelf };
  // A handle without one agreed contact name is shown as it is, and a message without a handle
  // comes from Unknown.
  const senderName = handle ? (resolveRecipient(handle, contacts).name ?? handle) : 'Unknown';
  return { senderId: handle || null, senderName, body, timestamp, fromSelf };
}

async function nameChat(chatId: string, contacts: Contact[], query: ChatDbQuery) {
  const { handles, displayName, reason } = await readChatParticipants(chatId, query);
  // Members without a verified name drop out here, and groupLabel counts them as others.
  const names = handles.flatMap((handle) => resolveRecipient(handle, contacts).name ?? []);
  // A chat with one other person is no group, and their number says more than a count does.
  const byMembers = handles.length > 1 ? groupLabel(names, handles.length) : (names[0] ?? handles[0]);
  // The chat's own name goes first. If the chat could not be read, there are no handles and the
  // label is undefined. The logged part holds states and counts, but no names or handles.
  return {
    label: displayName ?? byMembers,
    logged: { status: 'group', memberCount: handles.length, resolvedCount: names.length, chatRead: reason },
  };
}

function nameHandle(handle: string, contacts: Contact[]) {
  const { status, name } = resolveRecipient(handle, contacts);
  return { label: name, logged: { status } };
}

/** The Messages database knows only handles. The names come from the user's contacts file. */
export function makeIMessageContextFetcher(
  to: string,
  logger: Pick<IntegrationLogger, 'event'>,
  readContacts: () => Contact[] = () => readContactsTable().rows,
  query: ChatDbQuery = queryChatDb,
): () => Promise<ThreadContext> {
  // Contacts are read on every call, so a changed contacts file counts from the next load on.
  return async () => {
    const contacts = readContacts();
    const target = resolveIMessageTarget(to);
    // The label and the messages do not depend on each other and are fetched together. A target
    // that is no chat is named at once from the contacts, without a query.
    const [{ label, logged }, { messages, reason }] = await Promise.all([
      target.kind === 'chat' ? nameChat(target.chatId, contacts, query) : nameHandle(to, contacts),
      readChatMessages(target, query),
    ]);
    logger.event('imessage.recipient_resolution', {
      ...logged,
      messageRead: reason,
      messageCount: messages.length,
    });
    return {
      messages: messages.map((message) => toContextMessage(message, contacts)),
      conversationLabel: label ?? null,
    };
  };
}
