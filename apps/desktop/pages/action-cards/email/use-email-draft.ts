import type { ActionCard } from '@ostral/action-cards-core/action-card';
import {
  emailDestinationView,
  newThreadDestination,
} from '@ostral/action-cards-core/params/email-destination';
import { normalizeRecipients } from '@ostral/action-cards-core/recipients';
import { describeReplyTarget } from '@ostral/action-cards-core/reply-addressees';
import { textOf } from '@ostral/core/json/loose-values';
import { useId, useState } from 'react';
import { cardDrafts, type DraftField, type DraftToggle, useCardDraft } from '../draft-store';

export type EmailDraft = ReturnType<typeof useEmailDraft>;

/** A mail as the card shows it: what is stored, under the user's unsent edits. */
export function useEmailDraft(card: ActionCard) {
  const { id, params } = card;
  const { fields, toggles, typedIn } = useCardDraft(id);
  const { isReply, ...addressed } = emailDestinationView(params.destination);
  const stored = { cc: textOf(params.cc), bcc: textOf(params.bcc), message: textOf(params.message) };
  const texts = { ...addressed, ...stored, ...fields };
  const { to, subject, cc, bcc, message } = texts;

  // The editor has what is typed in it, and takes over any other text.
  const place = useId();
  const [editor, setEditor] = useState({ seed: 0, message });
  if (editor.message !== message) {
    const isOwn = fields.message !== undefined && typedIn === place;
    setEditor({ seed: editor.seed + (isOwn ? 0 : 1), message });
  }

  return {
    texts,
    toggles: { recipientsExpanded: false, showCc: Boolean(cc), showBcc: Boolean(bcc), ...toggles },
    isReply,
    replyTargetLabel: describeReplyTarget(card),
    messageSeed: editor.seed,
    isAddressed: isReply || [to, subject].every((text) => text.trim()),
    overrides: {
      destination: isReply ? params.destination : newThreadDestination(to, subject),
      cc,
      bcc,
      message,
    },
    setText: (name: DraftField, text: string) => cardDrafts.setField(id, name, text, place),
    show: (name: DraftToggle) => cardDrafts.setToggle(id, name, true),
    tidyRecipients(name: DraftField): void {
      const edited = fields[name];
      if (edited === undefined) return;
      const tidied = normalizeRecipients(edited);
      // The next one, looked up elsewhere and pasted, would stand in the last one's address.
      const isOpen = tidied && /[\s,;]$/.test(edited);
      cardDrafts.setField(id, name, isOpen ? `${tidied}, ` : tidied);
    },
  };
}
