/*
 * Shows a drafted calendar event as a card, with its details in sections and a button to create
 * it. The parameters are loosely typed, so each is first turned into trimmed text, a list of texts
 * or a label from one of the maps. Whatever comes out empty is dropped by the section it is passed
 * to, except where a fallback such as "Primary" stands in. The event wording helpers phrase times
 * and recurrence.
 */
import { textOf } from '@ostral/core/json/loose-values';
import { CalendarDays } from 'lucide-react';
import type { ReactNode } from 'react';
import { useNow } from '../../ui/use-now';
import { SendingAccount } from '../accounts/sending-account';
import { ActionCardFrame } from '../frame/action-card-frame';
import { CardLogo } from '../frame/card-logo';
import type { BrandedCardProps } from '../render-props';
import {
  describeRecurrenceRule,
  formatEventTimeRange,
  formatOwnTimeRange,
  guestInitials,
  isEventOver,
} from './event-wording';

/**
 * The keys are `unknown` so that a raw parameter can be looked up unchecked. A value that is not
 * listed gives undefined, and its row disappears.
 */
const NOTIFICATIONS = new Map<unknown, string>([
  ['all', 'All guests'],
  ['externalOnly', 'External guests only'],
  ['none', 'None'],
]);
/**
 * Here an unlisted or missing value is shown as "Default" instead of losing its row.
 */
const VISIBILITY = new Map<unknown, string>([
  ['public', 'Public'],
  ['private', 'Private'],
]);
const AVAILABILITY = new Map<unknown, string>([
  ['opaque', 'Busy'],
  ['transparent', 'Free'],
]);
/**
 * Matches real booleans only: the string "true" finds nothing and shows no row.
 */
const GOOGLE_MEET = new Map<unknown, string>([
  [true, 'Add a meeting link'],
  [false, 'No meeting link'],
]);

/**
 * Text of nothing but spaces becomes empty, so the plain truthiness checks below treat it as
 * missing.
 */
const trimmed = (value: unknown) => textOf(value).trim();
/**
 * Trims before removing duplicates, so "Room A" and "Room A " count as one. Guests need this, as
 * each is used as a React key. Anything but an array gives an empty list.
 */
const textList = (value: unknown) =>
  Array.isArray(value) ? [...new Set(value.map(trimmed))].filter(Boolean) : [];

/** Shows only the rows that have a value, and nothing when none has. */
function CalendarDetailSection({ rows }: { rows: Record<string, ReactNode> }) {
  // Drops empty text, undefined and false, and keeps the order in which the rows were written. A
  // React element is truthy even if it draws nothing.
  const shown = Object.entries(rows).filter(([, value]) => value);
  // An empty list would still draw its border and padding.
  if (shown.length === 0) return null;
  return (
    <dl className="space-y-1.5 border-t py-2.5 first-of-type:border-t-0 last:pb-0">
      {shown.map(([label, value]) => (
        <div key={label} className="flex justify-between gap-4">
          <dt className="shrink-0 text-muted-foreground">{label}</dt>
          <dd className="wrap-anywhere min-w-0 text-right">{value}</dd>
        </div>
      ))}
    </dl>
  );
}

/** Wraps rather than cuts off: the end of an address says whose it is. */
function CalendarGuestsRow({ guests }: { guests: string[] }) {
  // The row's value is an element, so the section keeps it with or without guests; this text fills
  // it.
  if (guests.length === 0) return 'No guests';
  return (
    <ul className="flex flex-wrap justify-end gap-x-3 gap-y-1">
      {guests.map((guest) => (
        <li key={guest} className="flex min-w-0 items-center gap-1.5">
          <span
            aria-hidden
            className="flex size-5 shrink-0 items-center justify-center rounded-full bg-foreground/8 font-medium text-[9px]"
          >
            {guestInitials(guest)}
          </span>
          <span className="min-w-0">{guest}</span>
        </li>
      ))}
    </ul>
  );
}

export function CalendarEventActionCard({ mediumIcon, ...host }: BrandedCardProps) {
  const { params, presentation } = host.card;
  // Summary, start and end are required: while one is empty, the primary button stays disabled.
  // The rest are optional.
  const summary = trimmed(params.summary);
  const start = trimmed(params.start_time);
  const end = trimmed(params.end_time);
  const timezone = trimmed(params.timezone);
  const description = trimmed(params.description);
  // Only adds "(in the past)" to the time; a past event can still be created.
  const isOver = isEventOver(end, timezone, useNow());
  // A section can vanish whole: without a location or a Meet choice, the third draws nothing. No
  // recurrence rules join to empty text, which removes "Repeats" in the same way.
  return (
    <ActionCardFrame
      host={host}
      icon={<CardLogo logo={mediumIcon} name="Google Calendar" fallback={CalendarDays} />}
      title={summary ? `Create event: ${summary}` : presentation.title}
      primaryLabel="Create in Calendar"
      primaryInFlightLabel="Creating"
      primaryCompleteLabel="Created"
      primaryDisabled={!summary || !start || !end}
      draft={params}
      pinnedHeader={host.card.accountSlug && <SendingAccount accountSlug={host.card.accountSlug} />}
    >
      <h3 dir="auto" className="wrap-break-word font-semibold text-base">
        {summary || 'Untitled event'}
      </h3>
      <CalendarDetailSection
        rows={{
          When: `${formatEventTimeRange(start, end, timezone)}${isOver ? ' (in the past)' : ''}`,
          Timezone: timezone.replaceAll('_', ' ') || 'Calendar default',
          'Your time': formatOwnTimeRange(start, end, timezone),
          Repeats: textList(params.recurrence)
            .map((rule) => describeRecurrenceRule(rule, timezone, start))
            .join('; '),
        }}
      />
      <CalendarDetailSection
        rows={{
          Guests: <CalendarGuestsRow guests={textList(params.attendees)} />,
          Notifications: NOTIFICATIONS.get(params.send_updates),
        }}
      />
      <CalendarDetailSection
        rows={{ Location: trimmed(params.location), 'Google Meet': GOOGLE_MEET.get(params.add_google_meet) }}
      />
      <CalendarDetailSection
        rows={{
          Calendar: trimmed(params.calendar_id) || 'Primary',
          Visibility: VISIBILITY.get(params.visibility) ?? 'Default',
          Availability: AVAILABILITY.get(params.transparency),
          Conflicts: params.allow_conflict === true && 'Create even if busy',
          'Duplicate check': trimmed(params.request_key),
        }}
      />
      {description && (
        <div className="border-t pt-2.5">
          <h4 className="text-muted-foreground">Description</h4>
          <p dir="auto" className="wrap-break-word mt-1 whitespace-pre-wrap">
            {description}
          </p>
        </div>
      )}
    </ActionCardFrame>
  );
}
