import { fieldsOf } from '@ostral/core/json/loose-values';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { z } from 'zod';

export const sendErrorSchema = z.discriminatedUnion('class', [
  z.object({
    class: z.literal('vendor_rejected'),
    /** Only with a refusal that is certain: nothing went out. */
    vendorCode: z.string().optional(),
    message: z.string().optional(),
  }),
  // Ran out of time on a kind whose service tells a repeated send from a new one.
  z.object({ class: z.literal('mcp_timeout') }),
  // Dispatched but never confirmed: sending again may send twice.
  z.object({ class: z.literal('outcome_unknown') }),
  z.object({ class: z.literal('vendor_rate_limit'), retryAfterMs: z.int().nonnegative().optional() }),
  z.object({ class: z.literal('network_transient') }),
  // Proven not to have arrived on this channel, so another channel may be offered.
  z.object({ class: z.literal('not_delivered') }),
  z.object({ class: z.literal('auth_revoked') }),
  z.object({ class: z.literal('validation_rejected'), reason: z.string() }),
  // No free text: send errors are stored unencrypted, and a thrown message may hold anything.
  z.object({ class: z.literal('unknown') }),
]);

export type SendError = z.infer<typeof sendErrorSchema>;

/** How services say clearly that nothing went out. */
const CLEAR_REFUSAL = new RegExp(
  [
    '\\b(?:40[0-4]|413|422|429)\\b',
    "no such|does(?:n't| not) exist|not[_ ](?:in[_ ]|found|allowed|permitted|supported|connected|enabled|authori[sz]ed)",
    'denied|forbidden|unauthori[sz]ed|blocked|disabled|archived|quota|rate[_ ]?limit|too[_ ](?:long|large|many|big)',
    'invalid[_ ](?:recipient|address|e-?mail|chat|channel|user|phone|auth|token|credentials|argument|param)',
    '\\b(?:log|sign)(?:ged|ed)?[_ ]in\\b',
  ].join('|'),
  'i',
);
/** How they word a failure in an answer that counts as a success. */
const FAILURE = /^\W*(?:error|fail\w*|can(?:not|'t)|could(?: not|n't)|unable|[45]\d\d)\b/i;

export function tellsOfFailure(answer: string): boolean {
  return FAILURE.test(answer);
}

/** Unless the service has clearly refused a send, it may have gone out all the same, and another could be a second one. */
export function mayHaveGoneOut(error: SendError | null): boolean {
  if (error?.class !== 'vendor_rejected')
    return error?.class === 'outcome_unknown' || error?.class === 'mcp_timeout';
  return !error.vendorCode && !CLEAR_REFUSAL.test(error.message ?? '');
}

/**
 * A rejection is about the draft as it was sent, and ends with its next change. That does not settle whether it went out all
 * the same. Whoever is not on a service stays the reason until somebody else is tried there.
 */
export function errorAfterChange(error: SendError | null, params: unknown): SendError | null {
  switch (error?.class) {
    case 'vendor_rejected':
    case 'validation_rejected':
      return mayHaveGoneOut(error) ? { class: 'outcome_unknown' } : null;
    case 'not_delivered':
      return fieldsOf(params).sendAs === 'imessage' ? null : error;
    default:
      return error ?? null;
  }
}

/** The failure of one tool call on the managed MCP server of an account. */
export type McpDispatchError =
  | { class: 'timeout' }
  | { class: 'transport_error'; cause: string }
  | { class: 'auth_revoked' }
  | { class: 'rate_limited'; retryAfterMs?: number }
  | { class: 'vendor_rejected'; message: string; vendorCode?: string };

export function mcpErrorToSendError(error: McpDispatchError): SendError {
  switch (error.class) {
    case 'auth_revoked':
      return { class: 'auth_revoked' };
    case 'rate_limited':
      return withoutUndefined({ class: 'vendor_rate_limit', retryAfterMs: error.retryAfterMs });
    case 'vendor_rejected':
      return withoutUndefined({
        class: 'vendor_rejected',
        vendorCode: error.vendorCode,
        message: error.message,
      });
    case 'timeout':
      return { class: 'outcome_unknown' };
    case 'transport_error':
      return { class: 'network_transient' };
    default:
      return { class: 'unknown' };
  }
}
