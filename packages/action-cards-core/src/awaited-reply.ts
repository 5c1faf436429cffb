/*
 * Describes the wait for an answer to a sent card: how long it may last, what came of setting it
 * up, and the watcher that stands for it. The union is told apart by `status`, so a deadline comes
 * only with "armed" and a reason only with "degraded". The note at the end turns such an outcome
 * into text for the agent.
 */
import { z } from 'zod';

export const AWAIT_REPLY_MAX_TIMEOUT_HOURS = 720;

/**
 * Fractions pass, and so does 720 itself; 0 and 720.5 are refused.
 */
export const awaitWindowHoursSchema = z.number().positive().max(AWAIT_REPLY_MAX_TIMEOUT_HOURS);

/** What the backend says, when a card is sent, about watching for a reply. */
export const awaitedReplyOutcome = z.discriminatedUnion('status', [
  z.object({ status: z.literal('armed'), deadlineAt: z.string() }),
  z.object({
    status: z.literal('degraded'),
    reason: z.enum([
      'no_session',
      'no_thread_id',
      'no_message_id',
      'unsupported_mode',
      'no_source',
      'concurrent_close',
    ]),
  }),
  z.object({ status: z.literal('not_applicable') }),
]);

export type AwaitedReplyOutcome = z.infer<typeof awaitedReplyOutcome>;

export const awaitedReplyWatcher = z.object({
  id: z.string(),
  /** The card's bare UUID. */
  cardId: z.string(),
  sessionId: z.string().nullable().default(null),
  sourceLabel: z.string(),
  /** ISO 8601. */
  expiresAt: z.string(),
});

export type AwaitedReplyWatcher = z.infer<typeof awaitedReplyWatcher>;

/**
 * `noticesReplies` matters only for an armed outcome: without it, the agent is continued at the
 * deadline alone. Null means there is nothing to tell.
 */
export function renderAwaitedReplyAgentNote(
  outcome: AwaitedReplyOutcome,
  noticesReplies: boolean,
): string | null {
  switch (outcome.status) {
    case 'armed':
      return noticesReplies
        ? 'An awaited reply is armed on this thread — you will be continued automatically when a reply arrives or the window elapses.'
        : 'An awaited reply is armed on this thread — you will be continued automatically when the window elapses, to look for a reply yourself. One that arrives before that is not noticed.';
    case 'degraded':
      return `An awaited reply could NOT be armed (${outcome.reason}) — you will NOT be auto-continued when a reply arrives, so follow up yourself.`;
    case 'not_applicable':
      return null;
  }
}
