import { isRecord } from '@ostral/core/json/is-record';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { z } from 'zod';
import { normalizeRecipients } from '../recipients';

const text = z.string().trim().min(1);

/** A subject is one line, however long: below the first, it would be out of sight, or taken for another header. */
const toSubject = (written: string) => written.trim().replace(/[\r\n]\s*/g, ' ');

export const emailDestination = z.discriminatedUnion('mode', [
  z.strictObject({ mode: z.literal('reply'), messageId: text }),
  z.strictObject({
    mode: z.literal('new_thread'),
    to: text.transform((to) => normalizeRecipients(to) || to),
    subject: text.transform(toSubject),
  }),
]);

export type EmailDestination = z.infer<typeof emailDestination>;

export function newThreadDestination(to: string, subject: string): EmailDestination {
  return { mode: 'new_thread', to: to.trim(), subject: toSubject(subject) };
}

export function destinationReplyMessageId(destination: EmailDestination): string | null {
  return destination.mode === 'reply' ? destination.messageId : null;
}

/** The mail that a card answers, if it is a mail and answers one. */
export function repliedMessageId({ destination }: Record<string, unknown>): string | null {
  const mail = emailDestination.safeParse(destination).data;
  return mail ? destinationReplyMessageId(mail) : null;
}

/** For display, so it also reads an unfinished draft. */
export function emailDestinationView(destination: unknown): {
  to: string;
  subject: string;
  isReply: boolean;
} {
  const { mode, to, subject } = isRecord(destination) ? destination : {};
  const shown = (value: unknown) => (mode === 'new_thread' && typeof value === 'string' ? value : '');
  return { to: shown(to), subject: shown(subject), isReply: mode === 'reply' };
}

export function composeEmailTitle(to: string, subject: string): string {
  return [to.trim(), subject.trim()].filter(Boolean).join(' - ') || 'New message';
}

/** Older cards hold `to`, `subject` and `messageId` at the top level instead of a destination. */
export function reviveLegacyEmailParams(raw: unknown): unknown {
  if (!isRecord(raw) || 'destination' in raw) return raw;
  const { to, subject, messageId, ...rest } = raw;
  const repliedTo = trimmedText(messageId);
  if (repliedTo) return { ...rest, destination: { mode: 'reply', messageId: repliedTo } };
  const recipients = trimmedText(to);
  const title = trimmedText(subject);
  return recipients && title ? { ...rest, destination: newThreadDestination(recipients, title) } : raw;
}
