/*
 * Looks up LinkedIn recipients before a card is made for them, under two different policies. Both
 * entry points fetch profiles in parallel through `lookUpProfile`. Invitations use the result only
 * to attach names and cannot fail on it, while messages adopt the resolved ids and stop on an id
 * or a connection that LinkedIn would refuse.
 */
import { validationFailed } from '@ostral/action-cards-core/card-errors';
import {
  LINKEDIN_PROVIDER_ID_PATTERN,
  linkedinFirstDegree,
  linkedinNetworkDistance,
} from '@ostral/action-cards-core/params/linkedin';
import type { MessagingRecipientRef } from '@ostral/action-cards-core/params/messaging-destination';
import { ok } from '@ostral/action-cards-core/result';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import type { AccountTools } from '../account-tools';
import type { ResolvedRecipients } from './chat-hooks';

/**
 * A full `name` wins over its parts. With only `first_name: 'Di'` the result is "Di" without a
 * stray space, and with no name at all it is an empty string, which the caller turns into
 * undefined.
 */
function formatLinkedinDisplayName({ name, first_name, last_name }: Record<string, unknown>): string {
  return trimmedText(name) ?? [first_name, last_name].map(trimmedText).filter(Boolean).join(' ');
}

/** The distance is LinkedIn's word or none: what the agent declared is never kept. */
async function lookUpProfile({ id, displayName }: MessagingRecipientRef, tools: AccountTools) {
  const profile = fieldsOf(await tools.lookUp('linkedin_get_profile', { identifier: id }));
  const confirmedName = formatLinkedinDisplayName(profile) || undefined;
  // A profile without a `provider_id` leaves the given id in place, so an empty lookup still
  // yields a usable recipient. `confirmedName` is set only from the profile, which keeps it
  // distinct from a `displayName` that the agent supplied. A distance that does not parse becomes
  // undefined instead of throwing.
  return withoutUndefined({
    id: trimmedText(profile.provider_id) ?? id,
    displayName: confirmedName ?? (displayName || undefined),
    confirmedName,
    networkDistance: linkedinNetworkDistance.safeParse(profile.network_distance).data,
  });
}

/** Anybody can be invited, so this only says who it is. */
export async function nameInvitees(
  recipients: MessagingRecipientRef[],
  tools: AccountTools,
): Promise<ResolvedRecipients> {
  const named = recipients.map(async (recipient) => {
    const profile = await lookUpProfile(recipient, tools);
    // The id must stay as given here. If `bo` resolves to `ACoBo`, the profile is dropped and the
    // recipient goes on unchanged, without a confirmed name.
    return profile.id === recipient.id ? profile : recipient;
  });
  return ok(await Promise.all(named));
}

/** LinkedIn starts a conversation only with first-degree connections, and only by their provider ids. */
export async function normalizeNewConversationForSend(
  recipients: MessagingRecipientRef[],
  tools: AccountTools,
): Promise<ResolvedRecipients> {
  const profiles = await Promise.all(recipients.map((recipient) => lookUpProfile(recipient, tools)));

  // The pattern is tested on the looked-up id, but the refusal quotes the id as the agent wrote
  // it. This relies on `profiles` having the order of `recipients`, which `Promise.all`
  // guarantees. For `bo`, `ACoCy` and `di` with empty profiles, only `bo` and `di` are reported.
  const unresolved = recipients.filter(
    (_, index) => !LINKEDIN_PROVIDER_ID_PATTERN.test(profiles[index]?.id ?? ''),
  );
  if (unresolved.length > 0) {
    const ids = unresolved.map(({ id }) => `"${id}"`).join(', ');
    return validationFailed(
      `Could not resolve LinkedIn recipient${unresolved.length > 1 ? 's' : ''} ${ids} to a provider_id. LinkedIn POST /chats requires a provider_id (starts with "ACo..."). Call linkedin_get_profile or linkedin_search first and pass the returned provider_id, not a public profile slug or URL fragment.`,
    );
  }

  // An undefined distance passes because of `optional()`, so a failed or incomplete lookup does
  // not block the card. Only a distance known to be other than first degree does.
  const distant = profiles.filter(
    ({ networkDistance }) => !linkedinFirstDegree.optional().safeParse(networkDistance).success,
  );
  if (distant.length === 0) return ok(profiles);
  const names = distant.map(({ id, displayName }) => displayName ?? id).join(', ');
  return validationFailed(
    `LinkedIn won't deliver a DM to ${names} — not a 1st-degree connection. LinkedIn's POST /chats only accepts a brand-new conversation with someone you're connected to. Create a \`linkedin_invite\` action card instead to send a connection request; after they accept you can DM. If your account supports InMail (LinkedIn Premium / Sales Navigator / Recruiter), surface that path to the user — the linkedin_send card does not yet expose InMail.`,
  );
}
