/*
 * Prepares a calendar event card for one of the user's accounts and creates the event through that
 * account's tool. The account is settled when the card is made, and the execute step relies on
 * finding its slug in the context. A call that went through does not yet mean success: the fields
 * of the answer decide, and an answer that confirms nothing becomes an error.
 */
import { resolveActionAccount } from '@ostral/action-cards-core/accounts';
import { defineIntegration } from '@ostral/action-cards-core/integration';
import { derivedFieldsForKind } from '@ostral/action-cards-core/manifest';
import {
  calendarEventBodySchema,
  googleCalendarCreateEventParams,
} from '@ostral/action-cards-core/params/calendar-event';
import { googleCalendarCreateEventPresentation } from '@ostral/action-cards-core/presentation';
import { recipientAddresses } from '@ostral/action-cards-core/recipients';
import { err, ok } from '@ostral/action-cards-core/result';
import { prepareRoutedCard } from '@ostral/action-cards-core/routing';
import {
  type McpDispatchError,
  mcpErrorToSendError,
  type SendError,
} from '@ostral/action-cards-core/send-error';
import { fieldsOf, textOf } from '@ostral/core/json/loose-values';
import { accountTools } from './account-tools';

const KIND = 'google_calendar_create_event';
const GOOGLE_CALENDAR_ACCOUNT_KIND = 'google-calendar';

function isConflictBlocked(status: unknown): status is string {
  return status === 'CONFLICT_BLOCKED' || status === 'ATTENDEE_CONFLICT_BLOCKED';
}

/**
 * After a timeout it is open whether the event exists, so this case keeps a class of its own
 * instead of going through the shared mapping.
 */
function calendarMcpErrorToSendError(error: McpDispatchError): SendError {
  return error.class === 'timeout' ? { class: 'mcp_timeout' } : mcpErrorToSendError(error);
}

export const googleCalendarCreateEventIntegration = defineIntegration({
  kind: KIND,
  paramsSchema: googleCalendarCreateEventParams,
  paramsBodySchema: calendarEventBodySchema,
  derivedFields: derivedFieldsForKind(KIND),
  // The tool answers a repeated create with `duplicate_detected` instead of a second event.
  retryOnTimeoutIsSafe: true,
  present: googleCalendarCreateEventPresentation,

  async onCreate(params, { accounts, accountSlug }) {
    const chosen = resolveActionAccount(
      await accounts.list(GOOGLE_CALENDAR_ACCOUNT_KIND),
      GOOGLE_CALENDAR_ACCOUNT_KIND,
      accountSlug,
    );
    // Without a usable account the failure goes back as it is, and no card is prepared.
    if (!chosen.ok) return chosen;
    return ok(prepareRoutedCard(chosen.value, params));
  },

  async onExecute(params, { mcp, accountSlug }) {
    if (!accountSlug)
      return err({ class: 'validation_rejected', reason: `${KIND} execute: no accountSlug on context` });
    const calendar = accountTools(mcp, GOOGLE_CALENDAR_ACCOUNT_KIND, accountSlug);
    // One entry can yield several addresses or none. An event without attendees keeps undefined,
    // and the spread below puts the flat list in place of the card's own form.
    const attendees = params.attendees?.flatMap(recipientAddresses);
    const sent = await calendar.dispatch('gcal_create_event', { ...params, attendees });
    if (!sent.ok) return err(calendarMcpErrorToSendError(sent.error));

    const { status, duplicate_detected, created, event } = fieldsOf(sent.value);
    // Checked before the two flags below, so a blocked status is an error whatever else the answer
    // says.
    if (isConflictBlocked(status)) {
      return err({
        class: 'vendor_rejected',
        vendorCode: status,
        message:
          'Google Calendar blocked event creation because of a conflict. Ask in the chat for another time, or for it to be created all the same.',
      });
    }
    // The event exists from an earlier attempt, so the repeat counts as sent. No vendor id is
    // passed on here.
    if (duplicate_detected === true) return ok({ sentAt: new Date() });
    // An empty id becomes undefined, and the event still counts as created.
    if (created === true)
      return ok({ vendorId: textOf(fieldsOf(event).id) || undefined, sentAt: new Date() });
    return err({ class: 'vendor_rejected', message: 'Google Calendar did not confirm event creation.' });
  },
});
