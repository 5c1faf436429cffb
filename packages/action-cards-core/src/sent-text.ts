/*
 * Turns a card into plain text: a header of labelled lines and the message below it. One table of
 * labels serves mails, chats and events alike, because values without text leave no line.
 */
import { listOf } from '@ostral/core/json/loose-values';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import type { CardContent } from './action-card';
import { messageRecipients } from './message-recipients';
import { type AttachmentRef, attachmentsOf } from './params/attachments';
import { lastWholeDay } from './params/calendar-event';
import { emailDestinationView } from './params/email-destination';
import { describeReplyTarget } from './reply-addressees';

/** What goes out with a card. */
export interface SentText {
  /** From where, to whom and with which files, a line for each. */
  header?: string;
  /**
   * Missing, not empty, when the card has no text of its own.
   */
  message?: string;
}

/**
 * A reply takes its recipients from the reply target, not from its destination. Otherwise a mail's
 * "to" comes first, and chat recipients only when that is empty.
 */
function describeRecipients(card: CardContent): string | null {
  const { to, isReply } = emailDestinationView(card.params.destination);
  if (isReply) return describeReplyTarget(card);
  return (
    to ||
    messageRecipients(card)
      .map(({ handle, name, isConfirmed }) =>
        name ? `${name}${isConfirmed ? '' : ' (unverified)'} <${handle}>` : handle,
      )
      .join(', ')
  );
}

/** In words that stay right: they are read, searched and copied long after the card, or its account, is gone. */
export function describeSent(
  card: CardContent,
  account: string | null,
  folderOf: (file: AttachmentRef) => string = () => '',
): SentText {
  const { params } = card;
  // Found for whole-day events, whose end is the day after: 2026-05-29 to 2026-06-01 gives
  // 2026-05-31. It then replaces the "End" line.
  const lastDay = lastWholeDay(trimmedText(params.start_time) ?? '', trimmedText(params.end_time) ?? '');
  // The order here is the order of the lines in the header.
  const lines = {
    From: trimmedText(params.sender) ?? account,
    To: describeRecipients(card),
    Cc: params.cc,
    Bcc: params.bcc,
    Subject: emailDestinationView(params.destination).subject,
    Number: params.phoneNumber,
    Start: params.start_time,
    ...(lastDay ? { 'Last day': lastDay } : { End: params.end_time }),
    'Time zone': params.timezone,
    Location: params.location,
    Guests: listOf(params.attendees).join(', '),
    Files: attachmentsOf(params)
      .map((file) => {
        const folder = folderOf(file);
        return folder ? `${file.filename} (${folder})` : file.filename;
      })
      .join(', '),
  };
  const header = Object.entries(lines).flatMap(([label, value]) => {
    const text = trimmedText(value);
    return text ? `${label}: ${text}` : [];
  });
  // Whichever of these have text are joined in this order, with a blank line between them.
  const texts = [params.message, params.task, params.context, params.description].flatMap(
    (text) => trimmedText(text) ?? [],
  );
  return {
    ...(header.length > 0 && { header: header.join('\n') }),
    ...(texts.length > 0 && { message: texts.join('\n\n') }),
  };
}
