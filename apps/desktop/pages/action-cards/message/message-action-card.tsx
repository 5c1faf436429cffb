/*
 * Draws the card for a chat message or an invitation inside the shared frame. The text comes from
 * the draft store while the user has an edit there, otherwise from the stored params; each key
 * press goes back to the store, which renders the card again. From that text, the files and the
 * last send error the card works out the button's label, whether it is disabled, and the draft
 * that it hands to the frame.
 */
import { type ActionCard, contextMessages } from '@ostral/action-cards-core/action-card';
import { derivedFieldsForKind } from '@ostral/action-cards-core/manifest';
import { LINKEDIN_INVITATION_NOTE_MAX } from '@ostral/action-cards-core/params/linkedin';
import { textOf } from '@ostral/core/json/loose-values';
import { MessageSquare } from 'lucide-react';
import { cn } from '../../ui/cn';
import { SteadyTextarea } from '../../ui/steady-textarea';
import { SendingAccount } from '../accounts/sending-account';
import { AttachFilesButton, CardAttachmentChips } from '../attachments/card-attachment-chips';
import { useCardAttachments } from '../attachments/use-card-attachments';
import { cardDrafts, useCardDraft } from '../draft-store';
import { ActionCardFrame } from '../frame/action-card-frame';
import { CardLogo } from '../frame/card-logo';
import type { BrandedCardProps } from '../render-props';
import { ContextThreadView } from '../thread/context-thread-view';
import { MessageRecipients } from './message-recipients';

/** An invitation may go without a note, and a photo without a word. */
function messageComposeState(message: string, isInvitation: boolean, hasFiles: boolean) {
  // A note of exactly the maximum length still passes. The length counts UTF-16 units, so an emoji
  // takes at least two in most cases, and the counter under the field uses the same count.
  const noteOverLimit = isInvitation && message.length > LINKEDIN_INVITATION_NOTE_MAX;
  return {
    noteOverLimit,
    sendDisabled: isInvitation ? noteOverLimit : !message.trim() && !hasFiles,
    primaryLabel: isInvitation ? 'Send invitation' : 'Send',
  };
}

/**
 * A text is offered only after a proven non-delivery, when it cannot be a second copy. The choice then stays on the card.
 * One that has got a new recipient since says "imessage", until it is sent.
 */
function chooseChannel({ kind, params: { sendAs }, sendError }: ActionCard): 'sms' | undefined {
  // Kinds that don't derive this field must not get it in their draft, whatever their params or
  // error say.
  if (!derivedFieldsForKind(kind).includes('sendAs')) return undefined;
  // With no stored choice, a "not_delivered" error gives "sms". With "imessage" stored, the same
  // error gives undefined, because the fallback needs an empty sendAs. A stored "sms" holds even
  // when there is no error.
  return sendAs === 'sms' || (sendError?.class === 'not_delivered' && !sendAs) ? 'sms' : undefined;
}

export function MessageActionCard({ mediumIcon, ...host }: BrandedCardProps) {
  const { card } = host;
  const { id, params, presentation } = card;
  // An emptied field is an empty string, which ?? keeps. With || the stored text would come back
  // as soon as the user deleted the last letter.
  const message = useCardDraft(id).fields.message ?? textOf(params.message);
  const files = useCardAttachments(card, host.onCommitAttachment);
  // Taken from the action and not from the kind, as both card shapes share this view.
  const isInvitation = presentation.action === 'invite';
  const { noteOverLimit, sendDisabled, primaryLabel } = messageComposeState(
    message,
    isInvitation,
    files.attachments.length > 0,
  );
  // When set, it also replaces the button's label, so the user sees that the message goes as a
  // text before approving it. In the draft below, "to" is left out if the params have a
  // destination, and attachments are left out where files are not enabled. A running upload
  // disables the button even if the text alone could be sent.
  const sendAs = chooseChannel(card);
  return (
    <ActionCardFrame
      host={host}
      icon={<CardLogo logo={mediumIcon} name={presentation.platformName} fallback={MessageSquare} />}
      title={params.threadTs ? `${presentation.title} · Thread` : presentation.title}
      primaryLabel={sendAs ? 'Send as text' : primaryLabel}
      primaryDisabled={sendDisabled || files.uploadingCount > 0}
      draft={{
        message,
        ...(!params.destination && { to: textOf(params.to) }),
        sendAs,
        ...(files.enabled && { attachments: files.attachments }),
      }}
      pinnedHeader={
        <>
          {card.accountSlug && <SendingAccount accountSlug={card.accountSlug} />}
          <MessageRecipients card={card} />
        </>
      }
      footerStart={files.enabled && <AttachFilesButton {...files} />}
      isWrittenIn
    >
      <ContextThreadView messages={contextMessages(card.context)} layout="chat" />
      <div className="shrink-0">
        <SteadyTextarea
          aria-label="Write your message…"
          placeholder="Write your message…"
          className="field-sizing-content block max-h-45 min-h-18 w-full resize-none bg-transparent p-3 outline-none placeholder:text-muted-foreground"
          value={message}
          onChange={({ target }) => cardDrafts.setField(id, 'message', target.value)}
        />
        <CardAttachmentChips {...files} />
        {isInvitation && (
          <p
            className={cn(
              'px-3 pb-2 text-right text-xs tabular-nums',
              noteOverLimit ? 'text-destructive-text' : 'text-muted-foreground',
            )}
          >
            {message.length} / {LINKEDIN_INVITATION_NOTE_MAX}
          </p>
        )}
      </div>
    </ActionCardFrame>
  );
}
