import { lastWholeDay } from '@ostral/action-cards-core/params/calendar-event';
import { formatOrdinal } from '@ostral/core/automations/schedule-form';

const DAY_MS = 24 * 60 * 60 * 1000;
const FREQUENCY_WORDS = new Map([
  ['HOURLY', ['hourly', 'hours']],
  ['DAILY', ['daily', 'days']],
  ['WEEKLY', ['weekly', 'weeks']],
  ['MONTHLY', ['monthly', 'months']],
  ['YEARLY', ['yearly', 'years']],
]);
const WEEKDAYS = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];
const ORDINALS = new Map([
  ['1', 'first'],
  ['2', 'second'],
  ['3', 'third'],
  ['4', 'fourth'],
  ['-1', 'last'],
]);
const BYDAY = '(?:[1-4]|-1)?(?:SU|MO|TU|WE|TH|FR|SA)';
const BYMONTHDAY = '(?:[1-9]|[12]\\d|3[01]|-1)';
const BYMONTH = '(?:[1-9]|1[0-2])';
/** What a rule's words say. The rest stands as it is: without it the rule would name other days. */
const WORDED = new RegExp(
  `^(?:FREQ=\\w+|INTERVAL=\\d+|COUNT=[1-9]\\d*|UNTIL=\\d{8}(?:T\\d{6}Z?)?|BYDAY=${BYDAY}(?:,${BYDAY})*|BYMONTHDAY=${BYMONTHDAY}(?:,${BYMONTHDAY})*|BYMONTH=${BYMONTH}(?:,${BYMONTH})*|BYSETPOS=(?:[1-4]|-1))$`,
  'i',
);
/** The dates that a series leaves out or has besides, which stand on lines of their own. */
const SINGLE_DATES =
  /^(EXDATE|RDATE)(?:;VALUE=DATE(?:-TIME)?)?(?:;TZID=([^:;]+))?:(\d{8}(?:T\d{6}Z?)?(?:,\d{8}(?:T\d{6}Z?)?)*)$/i;
const ISO_TIME = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)(Z|[+-]\d\d:?\d\d)?)?$/i;

function isTimeZone(timeZone: string): boolean {
  try {
    return Boolean(new Intl.DateTimeFormat(undefined, { timeZone }));
  } catch {
    return false;
  }
}

/**
 * A time with an offset is written in the event's zone, which the card names beside it, or else in the user's, which it
 * then names itself. Any other stands as it is.
 */
function wallClock(text: string, eventZone: string) {
  const [, day, time = '00:00', offset] = ISO_TIME.exec(text) ?? [];
  const date = new Date(`${day}T${time}${offset ?? 'Z'}`);
  if (Number.isNaN(date.getTime())) return null;
  // June 31 would be shown as July 1.
  if (!new Date(`${day}T00:00Z`).toISOString().startsWith(`${day}`)) return null;
  const namedZone = isTimeZone(eventZone) ? eventZone : undefined;
  const timeZone = offset ? namedZone : 'UTC';
  const yearOf = date.toLocaleDateString('en', { timeZone, year: 'numeric' });
  // A wrong year is a mistake that models make, above all when it ends, and one that nobody would see otherwise.
  const isAhead = yearOf === `${new Date().getFullYear()}` && date.getTime() > Date.now() - DAY_MS;
  return {
    isInEventZone: timeZone !== undefined,
    date: date.toLocaleDateString(undefined, { timeZone }),
    day: date.toLocaleDateString(undefined, {
      timeZone,
      weekday: 'long',
      month: 'long',
      day: 'numeric',
      year: isAhead ? undefined : 'numeric',
    }),
    time: date.toLocaleTimeString(undefined, {
      timeZone,
      hour: 'numeric',
      minute: '2-digit',
      timeZoneName: timeZone ? undefined : 'short',
    }),
  };
}

/** In Swedish, a time is written as in ISO 8601. */
const clockAt = (moment: number, timeZone?: string) => new Date(moment).toLocaleString('sv', { timeZone });

/** A draft can wait until its event is over, and the invitation would still go out. */
export function isEventOver(endText: string, eventZone: string, now: number): boolean {
  const [, day, time = '00:00', offset] = ISO_TIME.exec(endText) ?? [];
  if (!day) return false;
  if (offset) return Date.parse(`${day}T${time}${offset}`) <= now;
  return `${day} ${time}` <= clockAt(now, isTimeZone(eventZone) ? eventZone : undefined);
}

export function formatEventTimeRange(startText: string, endText: string, eventZone = ''): string {
  if (!startText || !endText) return 'Missing time';
  const start = wallClock(startText, eventZone);
  const end = wallClock(endText, eventZone);
  if (!start || !end) return `${startText} - ${endText}`;
  const last = wallClock(lastWholeDay(startText, endText) ?? '', eventZone);
  if (last) return `${start.day}${start.date === last.date ? '' : ` - ${last.day}`}, all day`;
  return `${start.day}, ${start.time} - ${start.date === end.date ? '' : `${end.day}, `}${end.time}`;
}

/** The moment at which clocks in the event's zone show a time. None for a whole day, which is the same one everywhere. */
function momentOf(text: string, timeZone: string): number {
  const [, day, time, offset] = ISO_TIME.exec(text) ?? [];
  const shown = time ? Date.parse(`${day}T${time}${offset ?? 'Z'}`) : Number.NaN;
  if (offset || Number.isNaN(shown)) return shown;
  let moment = shown;
  // What is found first can lie on the other side of a clock change.
  for (let turn = 0; turn < 2; turn += 1)
    moment += shown - Date.parse(`${clockAt(moment, timeZone).replace(' ', 'T')}Z`);
  return moment;
}

/** When an event of another zone is for the user, who would not see that the agent has taken the wrong one. */
export function formatOwnTimeRange(startText: string, endText: string, eventZone: string) {
  if (!isTimeZone(eventZone)) return undefined;
  const [start = 0, end = 0] = [startText, endText].map((text) => momentOf(text, eventZone));
  if (Number.isNaN(start + end) || clockAt(start) === clockAt(start, eventZone)) return undefined;
  return formatEventTimeRange(new Date(start).toISOString(), new Date(end).toISOString());
}

/** Of a rule's "20270601T035959Z". */
const ruleClock = (time: string, eventZone: string) =>
  wallClock(time.replace(/^(\d{4})(\d\d)(\d\d)/, '$1-$2-$3').replace(/(T\d\d)(\d\d)/, '$1:$2:'), eventZone);

/** With the time, if it has one: the last day can be over before the event. */
function formatUntil(until: string, eventZone: string): string {
  const end = ruleClock(until, eventZone);
  if (!end) return until;
  return until.includes('T') ? `${end.day}, ${end.time}` : end.day;
}

/** Of "TU", or of "-1TU" for the last one of the month. */
function weekdayName(code: string): string {
  const aSunday = new Date(2023, 0, 1);
  aSunday.setDate(1 + WEEKDAYS.indexOf(code.slice(-2)));
  return aSunday.toLocaleDateString(undefined, { weekday: 'long' });
}

/** Of "15", or of "-1" for the last one. Calendars leave out the months that lack the day. */
function monthDayName(day: string): string {
  if (day === '-1') return 'the last day';
  return `the ${formatOrdinal(Number(day))}${Number(day) > 28 ? ' (where there is one)' : ''}`;
}

const monthName = (month: string) =>
  new Date(2023, Number(month) - 1).toLocaleDateString(undefined, { month: 'long' });

/** A calendar leaves out only what begins at the very time that is named. */
function describeSingleDates(line: string, eventZone: string, start: string): string | undefined {
  const [, kind = '', zone = eventZone, dates = ''] = SINGLE_DATES.exec(line) ?? [];
  if (!dates || zone !== eventZone) return undefined;
  const isException = kind.toUpperCase() === 'EXDATE';
  const begins = wallClock(start, eventZone);
  const days = dates.split(',').map((date) => {
    const left = ruleClock(date, eventZone);
    const isMissed = isException && begins?.isInEventZone && left?.isInEventZone && left.time !== begins.time;
    return `${formatUntil(date, eventZone)}${isMissed ? ' (still takes place, as it begins at another time)' : ''}`;
  });
  return `${isException ? 'except' : 'also'} ${days.join(' and ')}`;
}

export function describeRecurrenceRule(rule: string, eventZone = '', start = ''): string {
  const parts = new Map<string, string>();
  const others: string[] = [];
  for (const part of rule
    .replace(/^RRULE:/, '')
    .split(';')
    .filter(Boolean)) {
    const [key = '', value = ''] = part.toUpperCase().split('=');
    if (WORDED.test(part) && !parts.has(key)) parts.set(key, value);
    else others.push(part);
  }
  const frequency = parts.get('FREQ') ?? '';
  const [adverb, units] = FREQUENCY_WORDS.get(frequency) ?? [];
  if (!adverb) return describeSingleDates(rule, eventZone, start) ?? rule;

  const interval = Number(parts.get('INTERVAL'));
  /** Which one of the days, as in "the last working day". */
  const pick = ORDINALS.get(parts.get('BYSETPOS') ?? '');
  if (pick && !parts.has('BYDAY')) return rule;
  // Not once a month, as "monthly on Monday" would say.
  const every = !pick && /^(?:MONTHLY|YEARLY)$/.test(frequency) ? 'every ' : '';
  const weekdays = parts
    .get('BYDAY')
    ?.split(',')
    .map((code) => {
      const ordinal = ORDINALS.get(code.slice(0, -2));
      return `${ordinal ? `the ${ordinal} ` : every}${weekdayName(code)}`;
    });
  const months = parts.get('BYMONTH')?.split(',').map(monthName);
  const dates = parts.get('BYMONTHDAY');
  // Beside weekdays it picks among them, as in "Friday the 13th". A year without a month has the date twelve times.
  const isDated = !weekdays && (frequency === 'MONTHLY' || months);
  if (dates && !isDated) others.push(`BYMONTHDAY=${dates}`);
  const days = isDated ? dates?.split(',').map(monthDayName) : weekdays;
  const count = parts.get('COUNT');
  const until = parts.get('UNTIL');
  const repetition = [
    interval > 1 ? `Repeats every ${interval} ${units}` : `Repeats ${adverb}`,
    days && `on ${pick ? `the ${pick} day of these: ` : ''}${days.join(', ')}`,
    months && `in ${months.join(', ')}`,
    others.length > 0 && `(${others.join('; ')})`,
  ];
  return [
    repetition.filter(Boolean).join(' '),
    count && `${count} ${count === '1' ? 'time' : 'times'}`,
    until && `until ${formatUntil(until, eventZone)}`,
  ]
    .filter(Boolean)
    .join(', ');
}

export function guestInitials(guest: string): string {
  const words = guest.replace(/(?<=\S) <.*|@.*/, '').match(/\p{L}+/gu) ?? ['?'];
  return words
    .slice(0, 2)
    .map((word) => word.charAt(0).toUpperCase())
    .join('');
}
