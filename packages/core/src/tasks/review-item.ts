import { z } from 'zod';
import { dateTimeSchema } from './task-input';

/** The agent fills this in, so its descriptions are written for the model. */
export const reviewItemSlackSnapshotSchema = z.object({
  channelName: z.string().nullable().describe('Without the leading "#". Null for a direct message.'),
  channelKind: z
    .string()
    .describe('"channel" or "group" for a channel, "im" for a direct message, "mpim" for a group one.'),
  authorDisplayName: z.string().nullable().describe("The author's display or real name."),
  authorHandle: z.string().nullable(),
  text: z.string().max(12_000).describe('The message exactly as the tool output showed it.'),
  postedAt: dateTimeSchema,
  editedAt: dateTimeSchema.nullable(),
  deletedAt: dateTimeSchema.nullable(),
  threadReplyCount: z.int().min(0).describe('0 when there are none or it is unknown.'),
  reactions: z
    .array(z.object({ emoji: z.string().min(1), count: z.int().min(1) }))
    .max(100)
    .describe('Empty when there are none or they are unknown.'),
  permalink: z.url().nullable().describe('The link that the tool output showed.'),
});

/** A finding for the user's information, not work to start. */
export const reviewItemSchema = z.object({
  id: z.string(),
  workspaceId: z.string(),
  source: z.string(),
  sourceId: z.string().nullable(),
  kind: z.string(),
  title: z.string(),
  body: z.string(),
  slackDetails: reviewItemSlackSnapshotSchema.nullable().catch(null),
  /** "unread" while it awaits the user. */
  status: z.string(),
  createdAt: z.string(),
});
export type ReviewItem = z.output<typeof reviewItemSchema>;

/**
 * All that a finding says below its title, with the message that it is about. In a task that is made of it days later, a
 * "tomorrow" would count from then.
 */
export function reviewItemText({ body, slackDetails, createdAt }: ReviewItem): string {
  const parts: (string | null)[] = [body];
  if (slackDetails) {
    const { authorDisplayName, text, permalink } = slackDetails;
    const message = [authorDisplayName, text].filter(Boolean).join(': ').replace(/^/gm, '> ');
    parts.push(message, permalink && `[Open in Slack](${permalink})`);
  }
  parts.push(`Found on ${new Date(createdAt).toLocaleDateString('en-US', { dateStyle: 'full' })}.`);
  return parts.filter(Boolean).join('\n\n');
}

export const newReviewItemSchema = z.object({
  workspaceId: z.uuid(),
  sourceId: z.uuid().nullish(),
  title: z.string().min(1).max(160),
  body: z.string().min(1).max(12_000),
  slackDetails: reviewItemSlackSnapshotSchema.nullish(),
});
export type NewReviewItem = z.output<typeof newReviewItemSchema>;

const dismissedIds = z.array(z.uuid()).min(1);
export const MAX_DISMISSED_AT_ONCE = 200;

/** For the backend. */
export const bulkDismissalSchema = z.object({
  workspaceId: z.uuid(),
  ids: dismissedIds.max(MAX_DISMISSED_AT_ONCE),
});

export const reviewItemCommandSchema = z.discriminatedUnion('action', [
  z.object({ action: z.literal('dismiss'), workspaceId: z.uuid(), id: z.uuid() }),
  z.object({ action: z.literal('dismiss-bulk'), workspaceId: z.uuid(), ids: dismissedIds }),
  newReviewItemSchema.omit({ slackDetails: true }).extend({ action: z.literal('create') }),
]);
export type ReviewItemCommand = z.output<typeof reviewItemCommandSchema>;
