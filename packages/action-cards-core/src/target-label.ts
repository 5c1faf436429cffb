import { isRecord } from '@ostral/core/json/is-record';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import {
  type ActionKind,
  type CardContext,
  type CardParams,
  conversationLabel,
  lastSenders,
} from './action-card';
import { JID_SUFFIX, normalizeWhatsappRecipientId } from './params/whatsapp-target';

const PHONE_HANDLE = /^\+?\d[\d ().-]{3,}$/;
const EMAIL_HANDLE = /^[^\s@;]+@[^\s@;]+\.[^\s@;]+$/;

/** The whole number that a send uses, so that a missing country code shows. */
function whatsAppPhone(recipientId: string): string | undefined {
  const id = normalizeWhatsappRecipientId(recipientId);
  const number = id.endsWith(JID_SUFFIX) ? id.slice(0, -JID_SUFFIX.length) : '';
  if (!number) return undefined;
  return number.startsWith('+') ? number : `+${number}`;
}

/** The id as a person would read it. Most platforms' ids mean nothing to anyone, and have none. */
export function readableHandle(kind: ActionKind, value: unknown): string | undefined {
  const id = trimmedText(value);
  if (!id) return undefined;
  if (kind === 'whatsapp_send') return whatsAppPhone(id);
  return kind === 'imessage_send' && (PHONE_HANDLE.test(id) || EMAIL_HANDLE.test(id)) ? id : undefined;
}

function joinNames(list: unknown, nameOf: (entry: unknown) => string | undefined): string | undefined {
  return (Array.isArray(list) && list.map(nameOf).filter(Boolean).join(', ')) || undefined;
}

function summarizeRecipients(kind: ActionKind, recipients: unknown): string | undefined {
  return joinNames(recipients, (recipient) =>
    isRecord(recipient)
      ? (trimmedText(recipient.displayName) ?? readableHandle(kind, recipient.id))
      : undefined,
  );
}

function summarizeDestination(
  kind: ActionKind,
  { mode, chatId, recipients }: CardParams,
): string | undefined {
  return mode === 'existing_chat' ? readableHandle(kind, chatId) : summarizeRecipients(kind, recipients);
}

/** The name is only the agent's word until the user's contacts have confirmed it. */
function assertedImessageName(kind: ActionKind, { mode, recipients }: CardParams): string | undefined {
  if (kind !== 'imessage_send' || mode !== 'new_conversation') return undefined;
  const only: unknown = Array.isArray(recipients) && recipients.length === 1 && recipients[0];
  const name = isRecord(only) ? trimmedText(only.displayName) : undefined;
  return name && `${name} (unverified)`;
}

/**
 * Whom a messaging card goes to. What the service calls the conversation comes before the agent's name for it. The last
 * four sources exist only on older cards.
 */
export function resolveTargetLabel(
  params: CardParams,
  context: CardContext | null,
  kind: ActionKind,
): string | null {
  const destination = isRecord(params.destination) ? params.destination : {};
  return (
    trimmedText(conversationLabel(context)) ??
    (destination.mode === 'existing_chat' ? trimmedText(destination.label) : undefined) ??
    assertedImessageName(kind, destination) ??
    summarizeDestination(kind, destination) ??
    (destination.mode === 'existing_chat' ? lastSenders(context) : undefined) ??
    summarizeRecipients(kind, params.recipientDetails) ??
    trimmedText(params.recipientLabel) ??
    readableHandle(kind, params.to) ??
    joinNames(params.recipients, (id) => readableHandle(kind, id)) ??
    null
  );
}
