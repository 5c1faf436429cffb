import { type ActionCard, contextMessages } from '@ostral/action-cards-core/action-card';
import { parseNormalizedRecipients } from '@ostral/action-cards-core/recipients';
import { textOf } from '@ostral/core/json/loose-values';

/**
 * Who gets a reply, by address. The thread's last sender is only a guess: the answered message may be an
 * earlier one, be the user's own, or ask for replies elsewhere.
 */
export function describeReplyTarget({ params, context, presentation }: ActionCard): string | null {
  const addresses = parseNormalizedRecipients(textOf(params.toOverride) || textOf(params.replyAddressees));
  if (addresses.length === 0) return presentation.targetLabel && `${presentation.targetLabel} (unverified)`;
  return addresses
    .map((address) => {
      const name = contextMessages(context).findLast(
        ({ senderId }) => senderId?.toLowerCase() === address.toLowerCase(),
      )?.senderName;
      return name ? `${name} <${address}>` : address;
    })
    .join(', ');
}
