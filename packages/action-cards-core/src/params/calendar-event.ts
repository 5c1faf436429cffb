import { z } from 'zod';
import { listRecipients } from '../recipients';

const text = z.string().trim().min(1);
const guests = z.array(text).transform((written) => written.flatMap(listRecipients));

/** Also the arguments of the calendar's tool, which is what judges the times. */
export const calendarEventBodySchema = z.object({
  summary: text.describe('Event title'),
  start_time: text.describe('ISO datetime for start'),
  end_time: text.describe('ISO datetime for end'),
  timezone: text.optional().describe('IANA timezone. Omit to use the calendar default.'),
  allow_conflict: z.boolean().optional(),
  description: text.optional().describe('Event description'),
  location: text.optional().describe('Event location'),
  attendees: guests.optional().describe('Attendee email addresses'),
  add_google_meet: z.boolean().optional(),
  recurrence: z.array(text).optional(),
  visibility: z.enum(['default', 'public', 'private']).optional(),
  transparency: z.enum(['opaque', 'transparent']).optional(),
  send_updates: z
    .enum(['all', 'externalOnly', 'none'])
    .optional()
    .describe('Which guests get an invitation by mail. Omit for all.'),
  calendar_id: text.optional().describe('Calendar ID. Omit to use primary.'),
  request_key: text.optional().describe('Idempotency key. Omit to use the tool-generated event fingerprint.'),
});

/** Left to the calendar, which may tell nobody, guests would not hear of the event. */
export const googleCalendarCreateEventParams = calendarEventBodySchema.transform((event) =>
  event.attendees?.length ? { send_updates: 'all' as const, ...event } : event,
);

const DAY = /^\d{4}-\d\d-\d\d$/;

/** The last day of an event that takes whole days. What it gives as its end is the day after. */
export function lastWholeDay(start: string, end: string): string | undefined {
  if (!DAY.test(start) || !DAY.test(end) || end <= start) return undefined;
  const last = new Date(end);
  last.setUTCDate(last.getUTCDate() - 1);
  return Number.isNaN(last.getTime()) ? undefined : last.toISOString().slice(0, 10);
}
