/*
 * Defines the card that sends a Slack message to a channel, a thread or a new DM. Creating a card
 * validates the destination, picks the account and attaches a context fetcher, in that order, as
 * each step uses the result of the one before. Edits of the account, destination or thread repeat
 * the parts of this that they affect, so that the account and the shown context keep matching the
 * destination. Sending uses the stored account and parameters without routing again.
 */
import type { CardParams } from '@ostral/action-cards-core/action-card';
import { validationFailed } from '@ostral/action-cards-core/card-errors';
import type { EditContext } from '@ostral/action-cards-core/hook-contexts';
import { defineIntegration, type EditResult } from '@ostral/action-cards-core/integration';
import { messageWithFiles } from '@ostral/action-cards-core/params/attachments';
import {
  destinationRecipientIds,
  messagingDestination,
} from '@ostral/action-cards-core/params/messaging-destination';
import { err, ok } from '@ostral/action-cards-core/result';
import { findSwitchedAccount, prepareRoutedCard, rerouteTo } from '@ostral/action-cards-core/routing';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { z } from 'zod';
import { accountTools, unroutedSend } from '../account-tools';
import { attachmentArguments } from '../attachment-arguments';
import { chatSettings, unhandledEdit } from '../messaging/chat-hooks';
import { emptyThreadContext } from '../thread-context';
import { makeSlackContextFetcher } from './slack-context';
import { resolveSlackAccountForDestination, SLACK, validateSlackDestination } from './slack-routing';

const KIND = 'slack_send';

const slackSendParamsSchema = z.object({
  destination: messagingDestination.describe(
    'Where the Slack message will be sent. Use `existing_chat` with a Slack conversation/channel ID (C..., D..., or G...) or channel name from slack_find_channel/slack_find_dm/slack_get_conversation. Use `new_conversation` with Slack user IDs from slack_find_user; include displayName when available so the card header is readable before the DM is opened.',
  ),
  ...messageWithFiles,
  threadTs: z
    .string()
    .optional()
    .describe(
      'When this card replies inside an existing thread, the parent message timestamp (thread_ts). The message is posted into that thread instead of as a new top-level channel post.',
    ),
});

/**
 * Slack's conversation ids hold within one workspace, so a card for an existing chat cannot move
 * to another account. User recipients are allowed through, and the new account is applied by
 * `rerouteTo`.
 */
async function switchAccount(
  slug: unknown,
  current: CardParams,
  { accounts }: EditContext,
): Promise<EditResult> {
  const found = await findSwitchedAccount(accounts, SLACK, slug);
  if (!found.ok) return found;
  return fieldsOf(current.destination).mode === 'existing_chat'
    ? validationFailed(
        'accountSlug switch for slack_send requires a new_conversation destination; existing Slack conversation IDs are account-scoped.',
      )
    : ok(rerouteTo(found.value, current));
}

/**
 * Runs the same validation and routing as `onCreate`, so an edit cannot bring in a destination
 * that a new card would refuse.
 */
async function changeDestination(
  value: unknown,
  current: CardParams,
  context: EditContext,
): Promise<EditResult> {
  const parsed = messagingDestination.safeParse(value);
  if (!parsed.success) return validationFailed('destination must be a valid Slack destination');
  const checked = validateSlackDestination(parsed.data);
  if (!checked.ok) return checked;
  const destination = checked.value;
  // The card's current account serves as the hint. A channel that is known to belong to a single
  // other workspace still moves the card there.
  const chosen = await resolveSlackAccountForDestination(context.accounts, destination, context.accountSlug);
  if (!chosen.ok)
    return chosen.error.kind === 'no_accounts_connected'
      ? validationFailed('no slack accounts connected')
      : chosen;

  // Both the account and the reason for it may differ from before, so both go into the result.
  const { account, resolutionReason } = chosen.value;
  // A thread belongs to the old conversation.
  const { threadTs: _, ...kept } = current;
  // A workspace that is no longer connected cannot be read. In that case, and for a new
  // conversation, the empty context below takes the place of the old conversation's messages.
  const fetcher = account.isConnected
    ? makeSlackContextFetcher(context, account.slug, destination)
    : undefined;
  return ok({
    ...rerouteTo(account, { ...kept, destination }),
    resolutionReason,
    contextFetcher: fetcher ?? emptyThreadContext,
  });
}

/** The card has to show the thread that it goes to. A blank takes it out of its thread. */
function changeThread(value: unknown, current: CardParams, context: EditContext): EditResult {
  // The stored parameters are loosely typed, so the destination is parsed again. If that fails,
  // `data` is undefined and the edit is refused like one for a new conversation.
  const destination = messagingDestination.safeParse(current.destination).data;
  if (typeof value !== 'string') return validationFailed('threadTs must be a string');
  if (destination?.mode !== 'existing_chat')
    return validationFailed('threadTs needs an existing_chat destination, whose thread it is.');
  // A blank gives undefined, which clears the stored value and makes the fetcher read the channel
  // without a thread.
  const threadTs = trimmedText(value);
  const { accountSlug } = context;
  return ok({
    params: { ...current, threadTs },
    contextFetcher: accountSlug
      ? makeSlackContextFetcher(context, accountSlug, destination, threadTs)
      : undefined,
  });
}

export const slackSendIntegration = defineIntegration({
  ...chatSettings(KIND),
  paramsSchema: slackSendParamsSchema,
  routingFields: ['destination', 'threadTs'],

  async onCreate(input, context) {
    const { accounts, accountSlug } = context;
    // Comes before the destination check, so that a user without Slack hears about the missing
    // account and not about the form of an id.
    if ((await accounts.list(SLACK)).length === 0)
      return err({ kind: 'no_accounts_connected', accountKind: SLACK });
    const checked = validateSlackDestination(input.destination);
    if (!checked.ok) return checked;
    const destination = checked.value;
    const chosen = await resolveSlackAccountForDestination(accounts, destination, accountSlug);
    if (!chosen.ok) return chosen;

    // Looks at the validated destination, not at the input: a channel named as the only recipient
    // has become an existing chat by now and keeps its thread. In a new conversation there is no
    // thread to reply to, so the value is dropped.
    const threadTs = destination.mode === 'existing_chat' ? input.threadTs : undefined;
    return ok(
      prepareRoutedCard(
        chosen.value,
        { destination, message: input.message, ...(threadTs && { threadTs }) },
        makeSlackContextFetcher(context, chosen.value.account.slug, destination, threadTs),
      ),
    );
  },

  // These three fields need checks or a fresh context here; anything else is left to
  // `unhandledEdit`.
  async onEdit({ field, value }, current, context) {
    if (field === 'accountSlug') return switchAccount(value, current, context);
    if (field === 'threadTs') return changeThread(value, current, context);
    return field === 'destination' ? changeDestination(value, current, context) : unhandledEdit(KIND, field);
  },

  async onExecute({ destination, message, threadTs, attachments }, { mcp, accountSlug, actionCardId }) {
    // A card without an account has no workspace to send from, so it stops before any tool is
    // called.
    if (!accountSlug) return unroutedSend(KIND);
    const isChannel = destination.mode === 'existing_chat';
    // Channel and thread go together, while a new DM is addressed by user ids alone. A `threadTs`
    // that is left on such a card is not sent.
    const to = isChannel
      ? { channel: destination.chatId, ...(threadTs && { thread_ts: threadTs }) }
      : { user_ids: destinationRecipientIds(destination) };
    // Slack's `ts` identifies the posted message and so serves as both ids. For a new DM the
    // answer also names the channel that was opened, which is recorded as the thread; for an
    // existing chat `threadId` stays undefined.
    return accountTools(mcp, SLACK, accountSlug).send(
      'slack_send_message',
      { ...to, text: message, ...attachmentArguments(actionCardId, attachments) },
      ({ ts, channel }) => ({
        vendorId: trimmedText(ts),
        messageId: trimmedText(ts),
        threadId: isChannel ? undefined : trimmedText(channel),
      }),
    );
  },
});
