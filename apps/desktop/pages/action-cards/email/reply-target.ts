/*
 * Turns the addressees of a reply into one line of text.
 */
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { findReplyAddressees } from '@ostral/action-cards-core/reply-addressees';

/** Who gets a reply, by address, or the best guess. */
export function describeReplyTarget({ params, context, presentation }: ActionCard): string | null {
  const addressees = findReplyAddressees(params, context);
  // With no addressee found, the card's target label is marked as unverified; an empty label is
  // returned as it is.
  if (addressees.length === 0) return presentation.targetLabel && `${presentation.targetLabel} (unverified)`;
  return addressees.map(({ address, name }) => (name ? `${name} <${address}>` : address)).join(', ');
}
