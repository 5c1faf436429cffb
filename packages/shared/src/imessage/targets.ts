const MIN_PHONE_DIGITS = 7;
const NORTH_AMERICAN_DIGITS = 10;

export type IMessageTarget =
  | { kind: 'chat'; chatId: string }
  | { kind: 'handle'; handle: string }
  | { kind: 'unsendable'; reason: 'empty' | 'opaque' };

/** The digits by which numbers are compared. Ten digits without a "+" are taken for a North American number. */
export function normalizePhone(text: string): string | undefined {
  const digits = text.replace(/\D/g, '');
  if (digits.length < MIN_PHONE_DIGITS) return undefined;
  return digits.length === NORTH_AMERICAN_DIGITS && !text.trim().startsWith('+') ? `1${digits}` : digits;
}

/** The key under which two spellings of one phone number or address are equal. */
export function normalizeHandle(handle: string): string | undefined {
  return handle.includes('@') ? handle.trim().toLowerCase() : normalizePhone(handle);
}

export function resolveIMessageTarget(text: string): IMessageTarget {
  const target = text.trim();
  if (!target) return { kind: 'unsendable', reason: 'empty' };
  if (target.includes(';')) return { kind: 'chat', chatId: target };
  if (target.includes('@') || /^\+?[\d\s().-]+$/.test(target)) return { kind: 'handle', handle: target };
  return { kind: 'unsendable', reason: 'opaque' };
}

/** Messages files some chats under the service "any" rather than "iMessage" or "SMS". */
export function anyServiceVariant(chatId: string): string {
  return chatId.replace(/^[^;]*;/, 'any;');
}
