/*
 * Puts an email draft together for approval: the header fields, the conversation so far, the
 * message editor, the attachments and the signature. Texts come from the email draft hook and
 * files from the attachment hook, and both are merged into the one draft that the frame gets to
 * send. Send stays disabled while the mail lacks an address or content, a file is uploading, or
 * the editor has yet to show the current text.
 */
import { contextMessages } from '@ostral/action-cards-core/action-card';
import { composeEmailTitle } from '@ostral/action-cards-core/params/email-destination';
import { textOf } from '@ostral/core/json/loose-values';
import { Mail } from 'lucide-react';
import { useState } from 'react';
import { MarkdownEditor } from '../../markdown-editor/markdown-editor';
import { useReplacedMailbox } from '../accounts/account-options';
import { AccountSwitcher } from '../accounts/account-switcher';
import { AttachFilesButton, CardAttachmentChips } from '../attachments/card-attachment-chips';
import { useCardAttachments } from '../attachments/use-card-attachments';
import { ActionCardFrame } from '../frame/action-card-frame';
import { CardLogo } from '../frame/card-logo';
import type { BrandedCardProps } from '../render-props';
import { ContextThreadView } from '../thread/context-thread-view';
import { EmailHeaderFields } from './email-header-fields';
import { SignaturePreview } from './signature-preview';
import { useEmailDraft } from './use-email-draft';

export function EmailActionCard({ mediumIcon, ...host }: BrandedCardProps) {
  const { card } = host;
  // The seed ties the editor to the Send button. Typing in this editor keeps it, while a text from
  // elsewhere raises it: from 0 to 1, say, with 0 still noted as shown. Send is then disabled
  // until the editor calls onShown and 1 is noted.
  const email = useEmailDraft(card);
  const files = useCardAttachments(card, host.onCommitAttachment);
  const draft = { ...email.overrides, attachments: files.attachments };
  // A message of blanks counts as empty, but one attachment is enough for a mail without text.
  const hasContent = email.texts.message.trim() || files.attachments.length > 0;
  // Until the editor shows the text, nobody can approve it.
  const [shownSeed, setShownSeed] = useState<number>();
  const signature = textOf(card.params.signature);
  // A card without an account slug gets no sender line.
  const from = card.accountSlug && <AccountSwitcher host={host} accountSlug={card.accountSlug} />;
  return (
    <ActionCardFrame
      host={host}
      icon={<CardLogo logo={mediumIcon} name={card.presentation.platformName} fallback={Mail} />}
      title={email.isReply ? card.presentation.title : composeEmailTitle(email.texts.to, email.texts.subject)}
      primaryLabel="Send"
      primaryDisabled={
        !email.isAddressed || !hasContent || files.uploadingCount > 0 || shownSeed !== email.messageSeed
      }
      warning={useReplacedMailbox(card)}
      draft={draft}
      pinnedHeader={<EmailHeaderFields email={email} from={from} />}
      footerStart={<AttachFilesButton {...files} />}
      isWrittenIn
    >
      <ContextThreadView messages={contextMessages(card.context)} layout="email" />
      <div className="shrink-0">
        <MarkdownEditor
          version={email.messageSeed}
          content={email.texts.message}
          placeholder="Write your message…"
          showsLinkTargets
          // The scroll bar stays: it is what tells the user that there is more text to approve.
          className="max-h-45 overflow-y-auto p-3"
          onShown={() => setShownSeed(email.messageSeed)}
          onChange={(markdown) => email.setText('message', markdown)}
        />
        <CardAttachmentChips {...files} />
        {signature && <SignaturePreview html={signature} onOpenExternal={host.onOpenUrl} />}
      </div>
    </ActionCardFrame>
  );
}
