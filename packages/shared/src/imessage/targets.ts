import { sqlQuote } from './chat-db';

const MIN_PHONE_DIGITS = 7;
const MAX_COUNTRY_DIGITS = 3;

export type IMessageTarget =
  | { kind: 'chat'; chatId: string }
  | { kind: 'handle'; handle: string }
  | { kind: 'unsendable'; reason: 'empty' | 'opaque' };

/** People leave out their own country, as in "0176 12345678", where Messages stores "+4917612345678". */
function parsePhone(text: string) {
  const digits = text.replace(/\(0\)|\D/g, '').replace(/^0+/, '');
  const missingDigits = /^\s*(\+|00)/.test(text) ? 0 : MAX_COUNTRY_DIGITS;
  return text.includes('@') || digits.length < MIN_PHONE_DIGITS ? undefined : { digits, missingDigits };
}

export function isHandle(text: string): boolean {
  return text.includes('@') || parsePhone(text) !== undefined;
}

/** Whether two texts are one address, or one phone number with or without its country. */
export function isSameHandle(one: string, other: string): boolean {
  if (one.includes('@')) return one.trim().toLowerCase() === other.trim().toLowerCase();
  const phones = [parsePhone(one), parsePhone(other)];
  return [phones, phones.toReversed()].some(
    ([written, full]) =>
      written &&
      full?.digits.endsWith(written.digits) &&
      full.digits.length - written.digits.length <= written.missingDigits,
  );
}

/** The same for a column of the Messages database, which stores each number whole. */
export function isSameHandleSql(column: string, handle: string): string {
  const phone = parsePhone(handle);
  if (!phone) return `lower(${column}) = ${sqlQuote(handle.trim().toLowerCase())}`;
  const { digits, missingDigits } = phone;
  return `(${column} LIKE '%${digits}' AND length(ltrim(${column}, '+')) <= ${digits.length + missingDigits})`;
}

/** Contacts puts signs that nobody sees around a number, and the 0 of "+44 (0)20" is not dialled from abroad. */
const dialled = (text: string) =>
  text
    .replace(/[\u200e\u200f\u202a-\u202e\u2066-\u2069]|^\s*tel:/gi, '')
    .replace(/^(\s*(?:\+|00)[\d\s]*)\(0\)/, '$1')
    .trim();

export function resolveIMessageTarget(text: string): IMessageTarget {
  const target = dialled(text);
  if (!target) return { kind: 'unsendable', reason: 'empty' };
  if (target.includes(';')) return { kind: 'chat', chatId: target };
  if (target.includes('@') || /^\+?[\d\s().-]+$/.test(target)) return { kind: 'handle', handle: target };
  return { kind: 'unsendable', reason: 'opaque' };
}

/** Messages files some chats under the service "any" rather than "iMessage" or "SMS". */
export function anyServiceVariant(chatId: string): string {
  return chatId.replace(/^[^;]*;/, 'any;');
}
