/*
 * Turns failed attempts to create or change an action card into short texts for the agent, many of
 * which name the next step. describeEditError words the cases that need it for an edit and hands
 * the rest to describeCreateError. Field names that an edit may not set go through
 * describeDroppedAgentParams, which needs the card's kind to tell a derived field from an unknown
 * one.
 */
import type { ActionCardCreateError, ActionCardEditError } from '@ostral/action-cards-core/card-errors';
import { derivedFieldsForKind } from '@ostral/action-cards-core/manifest';

export function describeDroppedAgentParams(kind: string, keys: readonly string[]): string {
  const describe = (key: string) => {
    // This test comes before the one for attachments, so a kind that does not derive attachments
    // gets the plain "not a valid field" text for that key too.
    if (!derivedFieldsForKind(kind).includes(key)) return `\`${key}\` is not a valid field for ${kind}`;
    return key === 'attachments'
      ? 'attachments are added by the user via the card’s attach UI, not by you — draft the message, then ask the user to attach the files using the paperclip on the card'
      : `\`${key}\` is set automatically and must not be provided`;
  };
  return keys.map(describe).join('; ');
}

export function describeCreateError(error: ActionCardCreateError): string {
  switch (error.kind) {
    case 'no_accounts_connected':
      return `no ${error.accountKind} connected — ask the user to connect one`;
    case 'ambiguous_account':
      return `multiple ${error.accountKind} matches — ask the user which one`;
    case 'unknown_slug':
      return `unknown account slug: ${error.slug}`;
    case 'sender_not_found':
      return `sender not found: ${error.sender}`;
    case 'account_disconnected':
      return `the ${error.slug} account is disconnected — ask the user to reconnect it`;
    case 'validation_failed':
      return `validation failed: ${error.reason}`;
    case 'unknown_kind':
      return 'unknown action card kind';
    case 'backend_failed':
      return 'backend rejected the create — try again or escalate';
  }
}

export function describeEditError(error: ActionCardEditError): string {
  switch (error.kind) {
    case 'card_not_found':
      return 'no action card has that id — call list_action_cards for the current ids';
    case 'edit_unsupported':
      return 'this action card kind does not support editing';
    case 'fields_not_settable':
      return describeDroppedAgentParams(error.cardKind, error.fields);
    case 'changed_by_user':
      // Without attachments the third entry is falsy, and the filter removes it before the join.
      // The mark goes back to the agent so that its next call can pass it as seen.
      return [
        `nothing was done yet, since the user has changed this card. It now says: ${JSON.stringify(error.says)}.`,
        'Keep what they wrote or chose unless they ask for another, also on a card that takes the place of this one.',
        error.says.attachments && 'Files do not move along, so there they have to attach them again.',
        `If you still want to do this, call again with seen: "${error.mark}".`,
      ]
        .filter(Boolean)
        .join(' ');
    case 'sender_not_found':
      return `sender not found: ${error.sender} — no connected account owns that address`;
    case 'backend_failed':
      return 'backend rejected the update — the card may already be sent or no longer editable';
    default:
      // What is left must fit ActionCardCreateError, so an edit error that create does not share
      // needs its own case above to compile.
      return describeCreateError(error);
  }
}
