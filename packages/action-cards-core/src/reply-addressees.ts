import { textOf } from '@ostral/core/json/loose-values';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { truncate } from '@ostral/core/text/truncate';
import { type CardContent, type CardContext, type CardParams, contextMessages } from './action-card';
import type { ContextMessage } from './context-message';
import { parseNormalizedRecipients } from './recipients';

const MAX_NAME_LENGTH = 60;

interface Addressee {
  address: string;
  name?: string;
}

/** As they call themselves. An address there would pass for theirs, and a long name would push their own out of sight. */
export function senderNameOf(message: ContextMessage | undefined): string | undefined {
  const name = trimmedText(message?.senderName);
  return name?.includes('@') ? undefined : name && truncate(name, MAX_NAME_LENGTH);
}

/** Who gets a reply, as the mail account told when it was drafted. Empty when it could not be asked. */
export function findReplyAddressees(params: CardParams, context: CardContext | null): Addressee[] {
  const messages = contextMessages(context);
  return parseNormalizedRecipients(textOf(params.toOverride) || textOf(params.replyAddressees)).map(
    (address) => ({
      address,
      name: senderNameOf(
        messages.findLast(({ senderId }) => senderId?.toLowerCase() === address.toLowerCase()),
      ),
    }),
  );
}

/** Who gets a reply, by address, or the best guess. */
export function describeReplyTarget({ params, context, presentation }: CardContent): string | null {
  const addressees = findReplyAddressees(params, context);
  if (addressees.length === 0)
    return presentation?.targetLabel ? `${presentation.targetLabel} (unverified)` : null;
  return addressees.map(({ address, name }) => (name ? `${name} <${address}>` : address)).join(', ');
}
