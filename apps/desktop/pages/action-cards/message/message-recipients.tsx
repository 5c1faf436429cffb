/*
 * Lists who will get a message, and adds what helps the user recognise the conversation: the
 * message being answered, or who wrote last. All of it is derived from the card at each render,
 * and nothing here can be edited.
 */
import { type ActionCard, conversationLabel, lastSenders } from '@ostral/action-cards-core/action-card';
import { messageRecipients } from '@ostral/action-cards-core/message-recipients';
import { findThreadParent } from '@ostral/action-cards-core/slack-thread';
import { FieldRow } from '../frame/field-row';
import { senderLabel } from '../thread/context-message-view';

/**
 * Gives undefined outside a thread, so that no line is drawn. A thread whose parent can't be found
 * still gets a line, since the reply would otherwise look like a plain message.
 */
function describeThread(card: ActionCard): string | undefined {
  if (!card.params.threadTs) return undefined;
  const parent = findThreadParent(card);
  return parent ? `In reply to ${senderLabel(parent)}: ${parent.body}` : 'In a thread that is not shown';
}

export function MessageRecipients({ card }: { card: ActionCard }) {
  const recipients = messageRecipients(card);
  const thread = describeThread(card);
  // Only its truthiness counts. A group, or a single recipient without a conversation label, falls
  // back to the last senders. The handle is shown for each recipient, and a name that isn't
  // confirmed is marked as unverified.
  const isNamed = recipients.length === 1 && conversationLabel(card.context);
  const senders = isNamed ? undefined : lastSenders(card.context);
  return (
    <FieldRow label="To">
      <ul aria-label="Recipients" className="wrap-anywhere max-h-24 min-w-0 flex-1 overflow-y-auto py-1.5">
        {recipients.length > 1 && (
          <li className="text-muted-foreground text-xs">One group chat, where all of them see each other:</li>
        )}
        {recipients.map(({ id, handle, name, isConfirmed }) => (
          <li key={id}>
            <code className="mr-1 rounded-sm bg-foreground/5 px-1 py-0.5 font-mono text-xs">{handle}</code>
            {isConfirmed
              ? ` ${name}`
              : name && <span className="text-muted-foreground">{` ${name} (unverified)`}</span>}
          </li>
        ))}
        {thread && <li className="line-clamp-2 text-muted-foreground text-xs">{thread}</li>}
        {senders && <li className="text-muted-foreground text-xs">Last messages from {senders}</li>}
      </ul>
    </FieldRow>
  );
}
