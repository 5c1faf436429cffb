/*
 * Defines the Twitter direct message card, which reaches either an existing conversation or
 * exactly one new recipient. It wires its own create, edit and execute steps around the shared
 * chat helpers instead of taking them from `chatHooks`. Creation checks the account and the
 * message before `createChatCard` takes over with the platform description. The same description
 * serves an account switch, and sending picks its tool by the destination's mode.
 */
import { validationFailed } from '@ostral/action-cards-core/card-errors';
import { defineIntegration } from '@ostral/action-cards-core/integration';
import { AS_IT_STANDS } from '@ostral/action-cards-core/params/attachments';
import {
  existingChatDestinationSchema,
  type MessagingRecipientRef,
  messagingRecipientRef,
} from '@ostral/action-cards-core/params/messaging-destination';
import { err, ok } from '@ostral/action-cards-core/result';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { z } from 'zod';
import { type AccountTools, accountTools, LOOKUP_DEADLINE_MS, unroutedSend } from '../account-tools';
import {
  type ChatPlatform,
  chatSettings,
  createChatCard,
  type ResolvedRecipients,
  switchChatAccount,
} from './chat-hooks';
import { readTwitterThread, twitterSenderName } from './twitter-context';

/**
 * The anchors matter: a handle, a sign or a twentieth digit makes the id fail.
 */
const TWITTER_USER_ID_PATTERN = /^\d{1,19}$/;
const TWITTER_USER_ID_GUIDANCE =
  'recipient id must be a numeric Twitter user ID (1–19 digits) — call TWITTER_USER_LOOKUP_BY_USERNAME with the @handle, then pass the resolved id';

/**
 * The `mode` field selects the branch, so a wrong recipient is reported against the new
 * conversation rules alone. Ids are trimmed before the pattern is tested, so ` 42 ` is accepted as
 * `42`.
 */
const twitterDestinationSchema = z
  .discriminatedUnion('mode', [
    existingChatDestinationSchema,
    z.strictObject({
      mode: z.literal('new_conversation'),
      recipients: z
        .array(
          messagingRecipientRef.extend({
            id: z.string().trim().regex(TWITTER_USER_ID_PATTERN, TWITTER_USER_ID_GUIDANCE),
          }),
        )
        .length(1, 'twitter_send opens a 1:1 DM — pass exactly one recipient'),
    }),
  ])
  .describe(
    'Where the DM will be sent. Use `existing_chat` with a dm_conversation_id from twitter_list_inbox_conversations, or `new_conversation` with exactly one recipient whose id is the numeric user ID, not the handle. When only a handle is known, look it up with TWITTER_USER_LOOKUP_BY_USERNAME.',
  );

/** Only Twitter's own refusal of the id stops the card. */
async function resolveRecipient(
  [recipient]: MessagingRecipientRef[],
  tools: AccountTools,
): Promise<ResolvedRecipients> {
  // The schema already demands one recipient, but the parameter type is a plain array, so an empty
  // one is still handled.
  if (!recipient)
    return validationFailed('twitter_send opens a 1:1 DM — pass exactly one recipient user ID.');
  const { id } = recipient;
  // A rejected call or one that exceeds the deadline becomes undefined, and the card goes on
  // without a confirmed name.
  const found = await withDeadline(tools.call('twitter_get_user_by_id', { id }), LOOKUP_DEADLINE_MS).catch(
    () => undefined,
  );
  // Other error classes, such as a failure that says nothing about the id, fall through to the
  // unnamed result.
  if (found && !found.ok && found.error.class === 'vendor_rejected')
    return validationFailed(`${TWITTER_USER_ID_GUIDANCE}. Twitter did not recognize id "${id}".`);
  const confirmedName = found?.ok ? twitterSenderName(fieldsOf(found.value).data) : undefined;
  // The agent's name is a fallback for display only. `confirmedName` stays absent in that case, so
  // the two can be told apart.
  const displayName = confirmedName ?? (recipient.displayName || undefined);
  return ok([withoutUndefined({ id, displayName, confirmedName })]);
}

const twitter: ChatPlatform = {
  kind: 'twitter_send',
  accountKind: 'twitter',
  destinationSchema: twitterDestinationSchema,
  resolveRecipients: resolveRecipient,
  // A new conversation has no history to read, so no fetcher is returned. For an existing one the
  // read is wrapped in a function and runs when that is called.
  contextFetcher: (destination, tools) =>
    destination.mode === 'existing_chat' ? () => readTwitterThread(destination, tools) : undefined,
};

export const twitterSendIntegration = defineIntegration({
  ...chatSettings(twitter.kind),
  paramsSchema: z.object({
    destination: twitterDestinationSchema,
    message: z.string().default('').describe(AS_IT_STANDS),
  }),

  // The checks run from cheapest remedy to last: with no account connected, neither the message
  // nor the recipient is examined.
  async onCreate(params, context) {
    const { accountKind } = twitter;
    if ((await context.accounts.list(accountKind)).length === 0)
      return err({ kind: 'no_accounts_connected', accountKind });
    // Trimming serves the test only. The message is passed on with its whitespace intact, and a
    // blank one, which the schema's default allows, is stopped here.
    if (!params.message.trim()) return validationFailed('twitter_send requires a non-empty message.');
    return createChatCard(twitter, params, context);
  },

  // The account is the one field handled here; an edit of another field returns a validation error
  // that names it.
  async onEdit({ field, value }, current, context) {
    return field === 'accountSlug'
      ? switchChatAccount(twitter, value, current, context, 'DM conversation')
      : validationFailed(`twitter_send onEdit handles accountSlug only, got "${field}"`);
  },

  async onExecute({ destination, message: text }, { mcp, accountSlug }) {
    if (!accountSlug) return unroutedSend(twitter.kind);
    const { send } = accountTools(mcp, twitter.accountKind, accountSlug);
    // The sent event's id sits under `data` in the answer, and `fieldsOf` lets a missing `data`
    // yield no id instead of throwing.
    const receiptOf = ({ data }: Record<string, unknown>) => ({
      vendorId: trimmedText(fieldsOf(data).dm_event_id),
    });
    // Both tools share the text and the receipt reader, and differ in the key that names the
    // target: `1-2` goes out as `dm_conversation_id`, and user `42` as `participant_id`.
    return destination.mode === 'existing_chat'
      ? send('twitter_send_dm', { dm_conversation_id: destination.chatId, text }, receiptOf)
      : send('twitter_start_dm', { participant_id: destination.recipients[0]?.id, text }, receiptOf);
  },
});
