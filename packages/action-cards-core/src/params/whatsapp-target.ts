/**
 * Tells from its form what a WhatsApp id refers to: a person, a group, a linked identifier, a
 * phone number or a chat. `resolveWhatsappTarget` makes that decision, and the two functions after
 * it build on its result, one to refuse what is not a chat id and one to turn phone numbers into
 * JIDs.
 */
export const JID_SUFFIX = '@s.whatsapp.net';
const GROUP_JID_SUFFIX = '@g.us';
export const LID_SUFFIX = '@lid';

export type WhatsappTarget =
  | { kind: 'jid' | 'phone'; jid: string }
  | { kind: 'group_jid' | 'lid'; id: string }
  | { kind: 'chat_id'; chatId: string };

const NOT_A_CHAT_ID = {
  phone: `looks like a phone number, not a chat_id. To message a number with no existing chat, use \`destination.mode = "new_conversation"\` with "{countrycode}{number}${JID_SUFFIX}" as a recipient id (call whatsapp_check_number to confirm it is on WhatsApp). If a chat already exists, use whatsapp_list_chats to find its chat_id.`,
  jid: 'looks like a WhatsApp JID, not a chat_id. Use a chat_id from whatsapp_list_chats, or switch to `destination.mode = "new_conversation"` with this JID as a recipient id.',
  group_jid:
    "looks like a WhatsApp group JID, not a chat_id. Use a chat_id from whatsapp_list_chats — the group's Unipile chat_id is in the `id` field of each list_chats item.",
  lid: 'looks like a Unipile linked-identifier (LID), not a chat_id. Use a chat_id from whatsapp_list_chats.',
};

/** "+49 (0)170 123-4567", as people write it. Without its country, a number would be somebody else's. */
const INTERNATIONAL_NUMBER = /^(?:\+|00)[\d\s().-]+$/;

export function resolveWhatsappTarget(input: string): WhatsappTarget {
  const id = input.trim();
  if (id.endsWith(JID_SUFFIX)) return { kind: 'jid', jid: id };
  if (id.endsWith(GROUP_JID_SUFFIX)) return { kind: 'group_jid', id };
  if (id.endsWith(LID_SUFFIX)) return { kind: 'lid', id };
  // "+49 (0)170 123-4567" becomes "491701234567". "(0)" has to come before `\D` in the pattern, or
  // only its brackets would go and the zero would stay in the number. Text without "+" or "00"
  // keeps its spaces and so fails the digit test below.
  const digits = INTERNATIONAL_NUMBER.test(id) ? id.replace(/^00|\(0\)|\D/g, '') : id;
  // Whatever is not 7 to 15 digits counts as a chat id, and is returned as written, not as
  // stripped.
  return /^\d{7,15}$/.test(digits)
    ? { kind: 'phone', jid: digits + JID_SUFFIX }
    : { kind: 'chat_id', chatId: id };
}

/** Null for a plain chat id; otherwise what the agent should do instead. */
export function rejectInvalidWhatsappChatId(chatId: string): string | null {
  const { kind } = resolveWhatsappTarget(chatId);
  return kind === 'chat_id' ? null : `chatId "${chatId}" ${NOT_A_CHAT_ID[kind]}`;
}

export function normalizeWhatsappRecipientId(id: string): string {
  const target = resolveWhatsappTarget(id);
  // Running this twice changes nothing, since the JID made from a number is recognised by its
  // suffix.
  return target.kind === 'phone' ? target.jid : id.trim();
}
