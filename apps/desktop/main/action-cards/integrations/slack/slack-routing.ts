/*
 * Decides where a Slack message goes and from which connected workspace.
 * `validateSlackDestination` settles the form of the destination, and its result is what
 * `resolveSlackAccountForDestination` should be given, since a lone channel recipient may have
 * become an existing chat. The account is then picked from the channel's known owners first and
 * from the hint second. Problems come back as error results that tell the agent what to change.
 */
import {
  type AccountResolution,
  type AccountResolver,
  type ActionAccount,
  resolveActionAccount,
} from '@ostral/action-cards-core/accounts';
import { type PreparationError, validationFailed } from '@ostral/action-cards-core/card-errors';
import {
  existingChatDestination,
  type MessagingDestination,
} from '@ostral/action-cards-core/params/messaging-destination';
import { err, ok, type Result } from '@ostral/action-cards-core/result';

export const SLACK = 'slack';
/**
 * Ids are upper case and names lower case, so no text matches both patterns.
 */
export const SLACK_CHANNEL_ID_REGEX = /^[CDG][A-Z\d]+$/;
const SLACK_USER_ID_REGEX = /^U[A-Z\d]+$/;
const SLACK_CHANNEL_NAME_REGEX = /^[a-z\d_-]+$/;

/**
 * A user id such as "U12AB" matches none of the three tests, whereas a plain lower-case word is
 * taken for a channel name.
 */
function looksLikeSlackChannel(id: string): boolean {
  return id.startsWith('#') || SLACK_CHANNEL_ID_REGEX.test(id) || SLACK_CHANNEL_NAME_REGEX.test(id);
}

/** A channel that is named as the only recipient is taken for what it is. */
export function validateSlackDestination(
  destination: MessagingDestination,
): Result<MessagingDestination, PreparationError> {
  if (destination.mode === 'existing_chat') {
    return SLACK_USER_ID_REGEX.test(destination.chatId)
      ? validationFailed(
          'slack_send existing_chat needs a Slack conversation/channel ID (C..., D..., or G...) or channel name; use new_conversation for Slack user IDs.',
        )
      : ok(destination);
  }
  // One channel among several recipients is enough to refuse the list, because a group DM is
  // opened with users.
  const channel = destination.recipients.find(({ id }) => looksLikeSlackChannel(id));
  if (!channel) return ok(destination);
  return destination.recipients.length === 1
    ? ok(existingChatDestination(channel.id, channel.displayName))
    : validationFailed(
        'a Slack channel or existing conversation cannot join a new group DM; send to it as existing_chat, or list only Slack user IDs to open a DM.',
      );
}

const slugsOf = (accounts: ActionAccount[]) => accounts.map(({ slug }) => slug);

/** Prefers the one Slack workspace that is known to have the channel, even over the agent's hint. */
export async function resolveSlackAccountForDestination(
  accounts: AccountResolver,
  destination: MessagingDestination,
  hint: string | null | undefined,
): Promise<Result<AccountResolution, PreparationError>> {
  // Worked out first but returned only where the channel does not decide. An error in it, such as
  // an unknown hint, is therefore passed over when the channel has a single owner.
  const chosen = resolveActionAccount(await accounts.list(SLACK), SLACK, hint);
  if (destination.mode === 'new_conversation') return chosen;

  const { chatId } = destination;
  const { owners, indexedAccounts } = await accounts.channelOwners(SLACK, chatId);
  const [owner, ...otherOwners] = owners;
  if (owner && otherOwners.length === 0) return ok({ account: owner, resolutionReason: 'channel_match' });

  // True only if the hinted workspace's channels are indexed and this one is not among them. A
  // workspace that is not indexed gets the benefit of the doubt.
  const hintLacksChannel = Boolean(
    hint && slugsOf(indexedAccounts).includes(hint) && !slugsOf(owners).includes(hint),
  );
  // With owners a and b, no hint or the hint c is ambiguous, while the hint a goes on to `chosen`.
  if (owner && (!hint || hintLacksChannel))
    return err({ kind: 'ambiguous_account', accountKind: SLACK, candidates: slugsOf(owners) });
  // No owner is known at this point, as the check above has returned otherwise. A channel name is
  // let through, and the hinted account is used.
  if (hintLacksChannel && SLACK_CHANNEL_ID_REGEX.test(chatId)) {
    return validationFailed(
      `Channel \`${chatId}\` is not visible from any connected Slack workspace (searched: ${slugsOf(indexedAccounts).join(', ')}). Call \`slack_find_channel\` against the relevant account to confirm the channel ID, or ask the user to connect the workspace that owns it.`,
    );
  }
  return chosen;
}
