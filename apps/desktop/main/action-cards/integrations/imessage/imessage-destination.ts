/*
 * Brings the destination of an iMessage card into a form that can be sent to: one handle or one
 * existing chat. Params with a flat recipient are first rewritten to the destination shape.
 * Several recipients are then matched to an existing group, and destinationTarget reads the final
 * chat id or handle from the result.
 */
import {
  existingChatDestination,
  type MessagingDestination,
  newConversationDestination,
} from '@ostral/action-cards-core/params/messaging-destination';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import { isRecord } from '@ostral/core/json/is-record';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { findChatByMembers } from '@ostral/shared/imessage/find-chat';
import { resolveIMessageTarget } from '@ostral/shared/imessage/targets';

/** Older cards hold a flat `to`: a chat id, or handles separated by commas. */
export function reviveLegacyImessageParams(raw: unknown): unknown {
  // Params that already have a destination pass through unchanged, so running this twice does no
  // harm.
  if (!isRecord(raw) || 'destination' in raw) return raw;
  const { to, recipientLabel, ...rest } = raw;
  const target = trimmedText(to) ?? '';
  // The whole text is tested as a chat id before it is split at commas.
  if (resolveIMessageTarget(target).kind === 'chat')
    return { ...rest, destination: existingChatDestination(target, trimmedText(recipientLabel)) };
  // Blank parts are skipped: "a,,b" gives two recipients. If none is left, the raw params go back
  // untouched.
  const recipients = target.split(',').flatMap((id) => (id.trim() ? [{ id }] : []));
  return recipients.length > 0 ? { ...rest, destination: newConversationDestination(recipients) } : raw;
}

async function findGroup(handles: string[]): Promise<Result<MessagingDestination, string>> {
  const group = await findChatByMembers(handles);
  switch (group.status) {
    case 'resolved':
      return ok(existingChatDestination(group.chatId, group.displayName));
    case 'ambiguous':
      return err(
        'More than one chat has exactly these members. Open the intended one in Messages and send to it.',
      );
    case 'not_found':
      return err(
        "No existing group chat has exactly these members. macOS can't create a new iMessage group from the desktop — ask the user to create it once in Messages, then send.",
      );
    case 'failed':
      // Denied access gets its own text because the user can grant it.
      return err(
        group.reason === 'access_denied'
          ? 'Could not read Messages (grant Full Disk Access) to find the group chat.'
          : 'Could not read the Messages database to find the group chat.',
      );
  }
}

/** One handle or an existing chat, or else the reason for the agent. A chat loses the label that the agent gave it. */
export async function resolveImessageDestination(
  destination: MessagingDestination,
): Promise<Result<MessagingDestination, string>> {
  if (destination.mode === 'existing_chat') {
    return resolveIMessageTarget(destination.chatId).kind === 'chat'
      ? ok(existingChatDestination(destination.chatId))
      : err('destination.chatId is not an iMessage chat id');
  }
  const { recipients } = destination;
  // Two or more handles must end as an existing chat, never as a new conversation. With Ann and
  // Bo, the chat whose members are just these two is looked for.
  if (recipients.length > 1) return findGroup(recipients.map(({ id }) => id));
  return resolveIMessageTarget(destinationTarget(destination)).kind === 'unsendable'
    ? err('recipient must be a phone number or email')
    : ok(newConversationDestination(recipients));
}

/**
 * Reads the first recipient alone, so a group has to be resolved to its chat beforehand. An empty
 * list gives an empty text.
 */
export function destinationTarget(resolved: MessagingDestination): string {
  return resolved.mode === 'existing_chat' ? resolved.chatId : (resolved.recipients[0]?.id ?? '');
}
