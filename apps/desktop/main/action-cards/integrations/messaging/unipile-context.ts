/*
 * Reads one Unipile chat and turns the loosely typed answer into the messages and label that a
 * card shows as context. `readUnipileThread` is the way in: it calls the binding's tool,
 * normalizes each entry, puts the messages oldest first and then marks those that the account's
 * owner wrote. The binding carries what differs between platforms, so the steps themselves are
 * shared. Entries that cannot be shown are dropped and do not fail the read.
 */
import type { ActionAccount } from '@ostral/action-cards-core/accounts';
import type { ThreadContext } from '@ostral/action-cards-core/action-card';
import type { ContextMessage } from '@ostral/action-cards-core/context-message';
import { JID_SUFFIX, LID_SUFFIX } from '@ostral/action-cards-core/params/whatsapp-target';
import { isRecord } from '@ostral/core/json/is-record';
import { fieldsOf, listOf, textOf } from '@ostral/core/json/loose-values';
import { toIso } from '@ostral/core/text/to-iso';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import type { AccountTools } from '../account-tools';
import { contextBody, emptyThreadContext, MAX_CONTEXT_MESSAGES } from '../thread-context';

/**
 * Shorter digit strings are not compared as phone numbers. This also keeps out identities without
 * digits, whose empty result would equal that of every sender name without digits.
 */
const MIN_PHONE_DIGITS = 7;

/** Where one platform's server of the Unipile messaging API keeps what a card shows. */
export interface UnipileBinding {
  tool: string;
  /**
   * Both key lists are tried in order, and the first usable value wins.
   */
  idKeys: string[];
  nameKeys: string[];
  stripJidSuffix: boolean;
}

type Fields = Record<string, unknown>;

export const digitsOf = (text: string) => text.replace(/\D/g, '');

function withoutSuffix(text: string, suffix: string): string {
  return text.endsWith(suffix) ? text.slice(0, -suffix.length) : text;
}

function withoutJid(text: string, { stripJidSuffix }: UnipileBinding): string {
  return stripJidSuffix ? withoutSuffix(text, JID_SUFFIX) : text;
}

/**
 * Takes the first non-empty string or non-zero number under the given keys, as text. Objects and
 * other types are passed over, and '' means that nothing was found.
 */
function firstText(item: Fields, keys: string[]): string {
  const values = keys.map((key) => item[key]);
  return String(
    values.find((value) => value && (typeof value === 'string' || typeof value === 'number')) ?? '',
  );
}

/**
 * Strips the suffixes before the digit test, which would fail with one still attached. A bare
 * number of 7 to 15 digits then gets a plus sign: "4915112345678" is shown as "+4915112345678",
 * while "Team 7" stays as it is.
 */
function cleanUnipileSender(raw: string, binding: UnipileBinding): string {
  const name = withoutSuffix(withoutJid(raw.trim(), binding), LID_SUFFIX);
  return /^\d{7,15}$/.test(name) ? `+${name}` : name;
}

function unipileAttachments(item: Fields): NonNullable<ContextMessage['attachments']> {
  return listOf(item.attachments)
    .filter(isRecord)
    .map((entry) => ({
      type: textOf(entry.type) || 'file',
      mimetype: textOf(entry.mimetype) || undefined,
      filename: textOf(entry.file_name ?? entry.filename ?? entry.name) || undefined,
    }));
}

/**
 * Returns a list of one or none, so that `flatMap` can drop an entry that is hidden, has no sender
 * or has no body.
 */
function toContextMessage(item: Fields, binding: UnipileBinding): ContextMessage[] {
  const senderId = firstText(item, binding.idKeys) || null;
  const senderName = cleanUnipileSender(firstText(item, binding.nameKeys), binding) || null;
  const body = contextBody(firstText(item, ['text', 'body']));
  if (item.hidden || !(senderId || senderName) || !body) return [];
  const attachments = unipileAttachments(item);
  return [
    {
      senderId,
      senderName,
      body,
      timestamp: toIso(firstText(item, ['timestamp', 'date'])),
      ...((item.is_sender === 1 || item.is_sender === true) && { fromSelf: true }),
      ...(attachments.length > 0 && { attachments }),
    },
  ];
}

/** The tool lists the newest message first. */
function normalizeUnipileMessages(raw: unknown, binding: UnipileBinding): ContextMessage[] {
  // The cut has to come before the reversal: it keeps the newest messages, which are then put
  // oldest first. The other way round the oldest would be kept.
  return listOf(fieldsOf(raw).items)
    .flatMap((item) => toContextMessage(fieldsOf(item), binding))
    .slice(0, MAX_CONTEXT_MESSAGES)
    .reverse();
}

/**
 * Adds the mark where the tool's own `is_sender` flag was missing, and leaves marks that are
 * already set.
 */
function tagSelfMessages(
  messages: ContextMessage[],
  account: ActionAccount,
  binding: UnipileBinding,
): ContextMessage[] {
  const identities = account.selfIdentities.map(({ value }) => withoutJid(value.toLowerCase(), binding));
  const phones = identities.map(digitsOf).filter((digits) => digits.length >= MIN_PHONE_DIGITS);
  // Matches the whole text without regard to case, or else the digits alone, so an identity "+49
  // 151 1234567" matches the sender "491511234567".
  const isSelf = (text: string | null) =>
    text && (identities.includes(text.toLowerCase()) || phones.includes(digitsOf(text)));
  return messages.map((message) =>
    isSelf(message.senderId) || isSelf(message.senderName) ? { ...message, fromSelf: true } : message,
  );
}

export async function readUnipileThread(
  binding: UnipileBinding,
  { chatId }: { chatId: string },
  tools: AccountTools,
  account: ActionAccount,
): Promise<ThreadContext> {
  const raw = await tools.read(binding.tool, { chat_id: chatId, limit: MAX_CONTEXT_MESSAGES });
  // No answer gives an empty context, so the card is still shown without its history.
  if (raw === undefined) return emptyThreadContext();
  return {
    messages: tagSelfMessages(normalizeUnipileMessages(raw, binding), account, binding),
    // The names of those who wrote last would make a group read like one person.
    conversationLabel: trimmedText(fieldsOf(fieldsOf(raw).chat).name) ?? null,
  };
}
