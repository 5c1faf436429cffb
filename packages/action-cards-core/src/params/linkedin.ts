/*
 * Defines what a LinkedIn message card and a LinkedIn invitation card accept as params. Both name
 * people by the shared messaging recipient shape, each narrowed in its own way: a message limits
 * how distant a recipient may be, an invitation limits the form of the id. A message can go to an
 * existing chat or open a new conversation, and it can carry files. An invitation goes to exactly
 * one person with a short note.
 */
import { z } from 'zod';
import { messageWithFiles } from './attachments';
import {
  conversationMembers,
  existingChatDestinationSchema,
  messagingRecipientRef,
} from './messaging-destination';

export const LINKEDIN_INVITATION_NOTE_MAX = 300;
/**
 * Case-sensitive, and at least one character must follow the prefix, so a bare "ACo" fails, as
 * does a profile URL.
 */
export const LINKEDIN_PROVIDER_ID_PATTERN = /^ACo[\w-]+$/;

/** The profile tool reports the "…_DEGREE" forms, and the search tool the numbered ones. */
export const linkedinNetworkDistance = z.enum([
  'SELF',
  'FIRST_DEGREE',
  'SECOND_DEGREE',
  'THIRD_DEGREE',
  'DISTANCE_1',
  'DISTANCE_2',
  'DISTANCE_3',
  'OUT_OF_NETWORK',
]);
/**
 * Both spellings of the first degree are kept, since a distance may be copied from either tool.
 * "SELF" passes as well.
 */
export const linkedinFirstDegree = linkedinNetworkDistance.extract(['SELF', 'FIRST_DEGREE', 'DISTANCE_1']);

/**
 * An absent distance passes, but one that is given must be first degree: "DISTANCE_2" fails the
 * parse. The base object is strict, so a misspelt key is refused too.
 */
const linkedinRecipient = messagingRecipientRef.extend({
  networkDistance: linkedinFirstDegree
    .optional()
    .describe(
      "Copy the recipient's `network_distance` from linkedin_search (DISTANCE_1) or linkedin_get_profile (FIRST_DEGREE). For SECOND/THIRD_DEGREE/OUT_OF_NETWORK recipients, create a `linkedin_invite` card instead — LinkedIn refuses DMs to non-1st-degree connections.",
    ),
});

/**
 * `z.object` drops keys it does not know, so an `invitation` that was not declared here would
 * vanish without an error.
 */
export const linkedinSendParamsSchema = z.object({
  destination: z
    .discriminatedUnion('mode', [
      existingChatDestinationSchema,
      z.strictObject({
        mode: z.literal('new_conversation'),
        recipients: conversationMembers(linkedinRecipient),
      }),
    ])
    .describe(
      'Where the LinkedIn DM will be sent. Use `existing_chat` with a chat_id from linkedin_list_chats or linkedin_get_messages, or `new_conversation` with provider IDs from linkedin_search / linkedin_get_profile. Each new_conversation recipient must declare `networkDistance` (1st-degree only — see field doc). Use the `linkedin_invite` kind for connection requests.',
    ),
  ...messageWithFiles,
  // So that an old request for an invitation fails, instead of going out as a message.
  invitation: z
    .never(
      'Legacy `invitation: true` on linkedin_send is no longer supported. Connection requests now use the `linkedin_invite` kind.',
    )
    .optional(),
});

/**
 * The trim runs before the pattern, so " ACoAB " is accepted and comes out as "ACoAB". Any degree
 * is allowed here, unlike for a message.
 */
const invitee = messagingRecipientRef.extend({
  id: z
    .string()
    .trim()
    .regex(
      LINKEDIN_PROVIDER_ID_PATTERN,
      'recipient id must be a LinkedIn provider_id (starts with "ACo..."). Call linkedin_get_profile or linkedin_search and pass the returned provider_id — NOT a public profile slug or URL.',
    ),
  networkDistance: linkedinNetworkDistance.optional(),
});

/**
 * An absent note becomes an empty string. The limit counts UTF-16 units, so an emoji outside the
 * basic plane takes two of the 300.
 */
export const linkedinInviteParamsSchema = z.object({
  destination: z
    .strictObject({
      mode: z.literal('new_conversation'),
      recipients: z.array(invitee).length(1, 'A LinkedIn connection request targets exactly one recipient.'),
    })
    .describe(
      'Who is invited. `mode` is always "new_conversation", and `recipients` holds one provider ID from linkedin_get_profile or linkedin_search. Copy the recipient\'s `network_distance` verbatim into `networkDistance` when available. The field is optional for invites because LinkedIn accepts connection requests at any degree (including 1st, which silently no-ops if already connected).',
    ),
  message: z
    .string()
    .max(
      LINKEDIN_INVITATION_NOTE_MAX,
      `A LinkedIn invitation note cannot exceed ${LINKEDIN_INVITATION_NOTE_MAX} characters.`,
    )
    .default('')
    .describe(`Optional connection-request note. Max ${LINKEDIN_INVITATION_NOTE_MAX} characters.`),
});
