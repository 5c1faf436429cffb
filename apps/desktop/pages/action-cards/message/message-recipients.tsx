import { type ActionCard, conversationLabel, lastSenders } from '@ostral/action-cards-core/action-card';
import { findThreadParent } from '@ostral/action-cards-core/slack-thread';
import { readableHandle } from '@ostral/action-cards-core/target-label';
import { isRecord } from '@ostral/core/json/is-record';
import { textOf } from '@ostral/core/json/loose-values';
import { FieldRow } from '../frame/field-row';
import { senderLabel } from '../thread/context-message-view';

/** Every id that the send names, each with the name that the draft gives it. */
function draftedRecipients({ params }: ActionCard): { id: string; name: string }[] {
  const { chatId = params.to, label, recipients } = isRecord(params.destination) ? params.destination : {};
  if (!Array.isArray(recipients)) return [{ id: textOf(chatId), name: textOf(label) }];
  return recipients
    .filter(isRecord)
    .map(({ id, displayName }) => ({ id: textOf(id), name: textOf(displayName) }));
}

function describeThread(card: ActionCard): string | undefined {
  if (!card.params.threadTs) return undefined;
  const parent = findThreadParent(card);
  return parent ? `In reply to ${senderLabel(parent)}: ${parent.body}` : 'In a thread that is not shown';
}

/** Where a message really goes. The title may be only the agent's word, so this goes by the ids and by the service. */
export function MessageRecipients({ card }: { card: ActionCard }) {
  const recipients = draftedRecipients(card);
  const { context } = card;
  const conversation = recipients.length === 1 ? conversationLabel(context) : null;
  const confirmedNames = new Map(Object.entries((!Array.isArray(context) && context?.recipientNames) || {}));
  const thread = describeThread(card);
  const senders = conversation ? undefined : lastSenders(context);
  return (
    <FieldRow label="To">
      <ul aria-label="Recipients" className="wrap-anywhere max-h-24 min-w-0 flex-1 overflow-y-auto py-1.5">
        {[...new Map(recipients.map(({ id, name }) => [id, name]))].map(([id, name]) => (
          <li key={id}>
            <code className="mr-1 rounded-sm bg-foreground/5 px-1 py-0.5 font-mono text-xs">
              {readableHandle(card.kind, id) ?? id}
            </code>
            {conversation || confirmedNames.has(id)
              ? ` ${conversation || confirmedNames.get(id)}`
              : name && <span className="text-muted-foreground">{` ${name} (unverified)`}</span>}
          </li>
        ))}
        {thread && <li className="line-clamp-2 text-muted-foreground text-xs">{thread}</li>}
        {senders && <li className="text-muted-foreground text-xs">Last messages from {senders}</li>}
      </ul>
    </FieldRow>
  );
}
