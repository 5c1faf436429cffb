import { isRecord } from '@ostral/core/json/is-record';
import { recordsOf, textOf } from '@ostral/core/json/loose-values';
import { type CardContent, conversationLabel } from './action-card';
import { readableHandle } from './target-label';

export interface MessageRecipient {
  id: string;
  /** The id as a person would read it, or else as it is. */
  handle: string;
  /** Empty where there is none. */
  name: string;
  /** Whether the service calls them so. Otherwise it is only the agent's word. */
  isConfirmed: boolean;
}

/** Every id that the send names, each with the name that the draft gives it. */
function draftedRecipients({ params }: CardContent): { id: string; name: string }[] {
  const { chatId = params.to, label, recipients } = isRecord(params.destination) ? params.destination : {};
  if (!Array.isArray(recipients)) return [{ id: textOf(chatId), name: textOf(label) }];
  return recordsOf(recipients).map(({ id, displayName }) => ({ id: textOf(id), name: textOf(displayName) }));
}

/** Where a message really goes. The title may be only the agent's word, so this goes by the ids and by the service. */
export function messageRecipients(card: CardContent): MessageRecipient[] {
  const { kind, context } = card;
  const recipients = draftedRecipients(card);
  const conversation = recipients.length === 1 ? conversationLabel(context) : null;
  const confirmedNames = new Map(Object.entries((!Array.isArray(context) && context?.recipientNames) || {}));
  return [...new Map(recipients.map(({ id, name }) => [id, name]))].map(([id, name]) => {
    const confirmed = conversation || confirmedNames.get(id);
    return {
      id,
      handle: readableHandle(kind, id) ?? id,
      name: confirmed ?? name,
      isConfirmed: confirmed !== undefined,
    };
  });
}
