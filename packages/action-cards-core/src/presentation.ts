/*
 * Turns a card's params and context into the few texts that describe it: platform, action, target,
 * subject and title. Each kind of card has its own function, and all return the same shape, with
 * null where a target or subject is unknown. Params are read loosely rather than parsed, so an
 * unfinished draft still gets a title.
 */
import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import {
  type ActionCardPresentation,
  type ActionKind,
  type CardContext,
  type CardParams,
  contextMessages,
} from './action-card';
import { manifestForKind } from './manifest';
import { composeEmailTitle, emailDestinationView } from './params/email-destination';
import { findReplyAddressees, senderNameOf } from './reply-addressees';
import { resolveTargetLabel } from './target-label';

export function platformNameForKind(kind: ActionKind): string {
  // A kind without a manifest, or whose manifest has no slug, is looked up under its own name.
  return displayNameForSlug(manifestForKind(kind)?.platformSlug ?? kind);
}

export function fallbackPresentation(kind: ActionKind): ActionCardPresentation {
  // Needs no manifest, params or context: the raw kind serves as both platform name and title.
  return { platformName: kind, action: 'action', targetLabel: null, subject: null, title: kind };
}

/**
 * The thread's last sender is only a guess: the answered message may be an earlier one, be the user's own, or ask for
 * replies elsewhere.
 */
function replyTarget(params: CardParams, context: CardContext | null): string | null {
  // Addressees that can be worked out come first, joined by commas, each by address where the name
  // is empty. Only when there are none does the last message's sender stand in, by name and then
  // by id. An empty thread gives null.
  const addressees = findReplyAddressees(params, context);
  if (addressees.length > 0) return addressees.map(({ address, name }) => name || address).join(', ');
  const last = contextMessages(context).at(-1);
  return senderNameOf(last) ?? trimmedText(last?.senderId) ?? null;
}

export function emailPresentation(
  kind: ActionKind,
  params: CardParams,
  context: CardContext | null,
): ActionCardPresentation {
  const platformName = platformNameForKind(kind);
  const { to, subject, isReply } = emailDestinationView(params.destination);
  if (!isReply) {
    return {
      platformName,
      action: 'email',
      targetLabel: to || null,
      subject: subject || null,
      title: composeEmailTitle(to, subject),
    };
  }
  // A reply's destination holds only the id of the answered message, so the target has to come
  // from elsewhere and the subject stays null.
  const targetLabel = replyTarget(params, context);
  return {
    platformName,
    action: 'reply',
    targetLabel,
    subject: null,
    title: targetLabel ? `Reply to ${targetLabel}` : 'Reply',
  };
}

export function googleCalendarCreateEventPresentation(
  kind: ActionKind,
  params: CardParams,
): ActionCardPresentation {
  // Without a summary, the subject is null and the title falls back to a general one.
  const subject = trimmedText(params.summary) ?? null;
  return {
    platformName: platformNameForKind(kind),
    action: 'action',
    targetLabel: trimmedText(params.calendar_id) ?? 'primary',
    subject,
    title: subject ? `Create event: ${subject}` : 'Create calendar event',
  };
}

export function phoneCallPresentation(_kind: ActionKind, params: CardParams): ActionCardPresentation {
  // The kind is taken only so that the signature matches the other functions; the platform name is
  // fixed.
  const targetLabel = trimmedText(params.phoneNumber) ?? null;
  return {
    platformName: 'Phone',
    action: 'action',
    targetLabel,
    subject: null,
    title: targetLabel ? `Call ${targetLabel}` : 'Phone call',
  };
}

export function messagingPresentation(
  kind: ActionKind,
  params: CardParams,
  context: CardContext | null,
): ActionCardPresentation {
  const targetLabel = resolveTargetLabel(params, context, kind);
  const headline = targetLabel ?? 'New message';
  // Invitations share this path with messages and differ only in action and title: a target "Ada"
  // gives "Ada · Invitation" instead of "Ada".
  const isInvite = kind === 'linkedin_invite';
  return {
    platformName: platformNameForKind(kind),
    action: isInvite ? 'invite' : 'message',
    targetLabel,
    subject: null,
    title: isInvite ? `${headline} · Invitation` : headline,
  };
}
