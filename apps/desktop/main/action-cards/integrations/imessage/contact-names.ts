import { normalizeHandle, resolveIMessageTarget } from '@ostral/shared/imessage/targets';
import type { ContactsRow } from '@ostral/shared/prompts/contacts-table';

export type Contact = Pick<ContactsRow, 'canonicalName' | 'mention' | 'phone' | 'email'>;

type RecipientResolution =
  { status: 'verified'; name: string } | { status: 'ambiguous' | 'unverified' | 'opaque'; name?: undefined };

/** A handle gets a name only when the user's contacts agree on exactly one. */
export function resolveRecipient(text: string, contacts: readonly Contact[]): RecipientResolution {
  const key = resolveIMessageTarget(text).kind === 'handle' && normalizeHandle(text);
  if (!key) return { status: 'opaque' };
  const [name, ...others] = contacts
    .filter(({ phone, email }) =>
      (key.includes('@') ? email : phone).split(',').some((handle) => normalizeHandle(handle) === key),
    )
    .map(({ canonicalName, mention }) => canonicalName.trim() || mention.trim())
    .filter(Boolean);
  if (!name) return { status: 'unverified' };
  return others.every((other) => other.toLowerCase() === name.toLowerCase())
    ? { status: 'verified', name }
    : { status: 'ambiguous' };
}

export function groupLabel(verifiedNames: readonly string[], memberCount: number): string {
  if (verifiedNames.length === 0) return `${memberCount}-person group chat`;
  const others = memberCount - verifiedNames.length;
  return verifiedNames.join(', ') + (others > 0 ? ` +${others} ${others === 1 ? 'other' : 'others'}` : '');
}
