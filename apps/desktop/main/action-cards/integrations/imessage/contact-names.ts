/*
 * Finds the name for a handle among the user's contacts and words the label of a group from the
 * names found.
 */
import { isHandle, isSameHandle, resolveIMessageTarget } from '@ostral/shared/imessage/targets';
import type { ContactsRow } from '@ostral/shared/prompts/contacts-table';

export type Contact = Pick<ContactsRow, 'canonicalName' | 'mention' | 'phone' | 'email'>;

/**
 * The undefined name on the other states lets callers read name without checking the status first.
 */
type RecipientResolution =
  { status: 'verified'; name: string } | { status: 'ambiguous' | 'unverified' | 'opaque'; name?: undefined };

/** A handle gets a name only when the user's contacts agree on exactly one. */
export function resolveRecipient(text: string, contacts: readonly Contact[]): RecipientResolution {
  if (resolveIMessageTarget(text).kind !== 'handle' || !isHandle(text)) return { status: 'opaque' };
  // Phone and email may each list several handles, split at commas. Entries named Ann and ann
  // agree and give Ann; Ann and Bo are ambiguous.
  const [name, ...others] = contacts
    .filter(({ phone, email }) => `${phone},${email}`.split(',').some((handle) => isSameHandle(handle, text)))
    .map(({ canonicalName, mention }) => canonicalName.trim() || mention.trim())
    .filter(Boolean);
  if (!name) return { status: 'unverified' };
  return others.every((other) => other.toLowerCase() === name.toLowerCase())
    ? { status: 'verified', name }
    : { status: 'ambiguous' };
}

/**
 * One verified name among three members gives "Ann +2 others", and none gives "3-person group
 * chat".
 */
export function groupLabel(verifiedNames: readonly string[], memberCount: number): string {
  if (verifiedNames.length === 0) return `${memberCount}-person group chat`;
  const others = memberCount - verifiedNames.length;
  return verifiedNames.join(', ') + (others > 0 ? ` +${others} ${others === 1 ? 'other' : 'others'}` : '');
}
