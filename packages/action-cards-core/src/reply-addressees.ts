import { textOf } from '@ostral/core/json/loose-values';
import { type CardContext, type CardParams, contextMessages } from './action-card';
import { parseNormalizedRecipients } from './recipients';

interface Addressee {
  address: string;
  name?: string;
}

/** Who gets a reply, as the mail account told when it was drafted. Empty when it could not be asked. */
export function findReplyAddressees(params: CardParams, context: CardContext | null): Addressee[] {
  const messages = contextMessages(context);
  return parseNormalizedRecipients(textOf(params.toOverride) || textOf(params.replyAddressees)).map(
    (address) => ({
      address,
      name:
        messages.findLast(({ senderId }) => senderId?.toLowerCase() === address.toLowerCase())?.senderName ??
        undefined,
    }),
  );
}
