/*
 * Defines and checks the entries of a card's log. The `type` of an entry selects the schema of its
 * payload, and refinements then enforce what the field types cannot express, such as which
 * statuses need an account or an error. The contents of `params` and `context` are not checked
 * here, only that they are there. Payloads built with `z.strictObject` refuse unknown keys, while
 * those built with `z.object` drop them.
 */
import { z } from 'zod';
import { awaitedReplyOutcome, awaitWindowHoursSchema } from './awaited-reply';
import { sendErrorSchema } from './send-error';
import { ACTION_CARD_STATUS_VALUES, INITIAL_STATUSES } from './status';

/**
 * An empty slug has to fail here, because `namesAccountWhenParked` only compares with undefined
 * and would accept it.
 */
const accountSlug = z.string().min(1);
const resolutionReason = z.enum([
  'sender_match',
  'channel_match',
  'explicit_slug',
  'single_account',
  'user_override',
]);
/**
 * Spread into several payloads, where both keys may be absent. `becomingPending` lists
 * `accountSlug` again after the spread, and that order makes it required there.
 */
const routing = { accountSlug: accountSlug.optional(), resolutionReason: resolutionReason.optional() };
const sendResult = z.object({ threadId: z.string().optional(), messageId: z.string().optional() });

/** Why a card goes through its account. */
export type ResolutionReason = z.infer<typeof resolutionReason>;
export type SendResult = z.infer<typeof sendResult>;

/**
 * `z.unknown()` alone accepts undefined, so a missing key would go unnoticed. Null still passes:
 * `{ context: null }` is a valid payload, `{}` is not.
 */
function present(event: string, key: string) {
  return z.unknown().refine((value) => value !== undefined, `${event} payload requires the ${key} key`);
}

/**
 * A card that waits for its account to be connected must say which one. Other statuses pass with
 * or without a slug.
 */
function namesAccountWhenParked(payload: { status: string; accountSlug?: string }): boolean {
  return payload.status !== 'awaiting_auth' || payload.accountSlug !== undefined;
}

export const createdPayload = z
  .object({
    status: z.enum(INITIAL_STATUSES),
    params: present('created', 'params'),
    ...routing,
    awaitWindowHours: awaitWindowHoursSchema.optional(),
  })
  .refine(namesAccountWhenParked, {
    path: ['accountSlug'],
    error: 'I7: status=awaiting_auth requires accountSlug on the created event',
  });

/** `params` is always complete: the last write replaces the whole object. */
export const paramsEditedPayload = z.strictObject({ params: present('params_edited', 'params'), ...routing });

/** Sent beside an edit, one of these moves the card's status in the same write. */
export const editCompanion = z.object({
  awaitingAuth: z.object({ accountSlug }).optional(),
  becomingPending: z.object({ ...routing, accountSlug }).optional(),
});

export const contextAttachedPayload = z.object({ context: present('context_attached', 'context') });

/**
 * "failed" and `sendError` require each other, so either one alone is refused. `sendResult` is
 * bound one way only: it needs "executed", but an executed card may come without it.
 */
export const statusChangedPayload = z
  .object({
    status: z.enum(ACTION_CARD_STATUS_VALUES),
    sendError: sendErrorSchema.optional(),
    sendResult: sendResult.optional(),
    ...routing,
  })
  .refine(({ status, sendError }) => !sendError || status === 'failed', {
    path: ['sendError'],
    error: 'sendError only valid when status === "failed"',
  })
  .refine((payload) => !payload.sendResult || payload.status === 'executed', {
    path: ['sendResult'],
    error: 'sendResult only valid when status === "executed"',
  })
  .refine(({ status, sendError }) => status !== 'failed' || sendError !== undefined, {
    path: ['sendError'],
    error: 'status === "failed" requires sendError',
  })
  .refine(namesAccountWhenParked, {
    path: ['accountSlug'],
    error: 'I7: status=awaiting_auth requires accountSlug on the status_changed event',
  });

/**
 * The outcome may also be "degraded" or "not_applicable", so the event's type alone does not prove
 * that a watch is running.
 */
const awaitedReplyArmedPayload = z.strictObject({ outcome: awaitedReplyOutcome });
const awaitedReplyResolvedPayload = z.strictObject({ resolvedExternalId: z.string().optional() });
/**
 * Accepts an empty object and nothing else; the `payload` key itself may not be left out.
 */
const awaitedReplyTimedOutPayload = z.strictObject({});
const awaitedReplyCanceledPayload = z.strictObject({});

/** One entry of a card's append-only log. */
export const actionCardEvent = z.discriminatedUnion('type', [
  z.object({ type: z.literal('created'), payload: createdPayload }),
  z.object({ type: z.literal('params_edited'), payload: paramsEditedPayload }),
  z.object({ type: z.literal('context_attached'), payload: contextAttachedPayload }),
  z.object({ type: z.literal('status_changed'), payload: statusChangedPayload }),
  z.object({ type: z.literal('awaited_reply_armed'), payload: awaitedReplyArmedPayload }),
  z.object({ type: z.literal('awaited_reply_resolved'), payload: awaitedReplyResolvedPayload }),
  z.object({ type: z.literal('awaited_reply_timed_out'), payload: awaitedReplyTimedOutPayload }),
  z.object({ type: z.literal('awaited_reply_canceled'), payload: awaitedReplyCanceledPayload }),
]);

export type ActionCardEvent = z.infer<typeof actionCardEvent>;
export type CreatedPayload = z.infer<typeof createdPayload>;
export type ParamsEditedPayload = z.infer<typeof paramsEditedPayload>;
export type EditCompanion = z.infer<typeof editCompanion>;
export type StatusChangedPayload = z.infer<typeof statusChangedPayload>;
