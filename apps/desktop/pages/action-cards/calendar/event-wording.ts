const FREQUENCY_WORDS = new Map([
  ['HOURLY', ['hourly', 'hours']],
  ['DAILY', ['daily', 'days']],
  ['WEEKLY', ['weekly', 'weeks']],
  ['MONTHLY', ['monthly', 'months']],
  ['YEARLY', ['yearly', 'years']],
]);
const WEEKDAYS = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];
const HAS_OFFSET = /(?:Z|T.*[+-]\d\d:?\d\d)$/i;

function isTimeZone(timeZone: string): boolean {
  try {
    return Boolean(new Intl.DateTimeFormat(undefined, { timeZone }));
  } catch {
    return false;
  }
}

/** A time with an offset is written in the event's zone, which the card names beside it; any other as it stands. */
function wallClock(text: string, eventZone: string) {
  const date = new Date(/^\d{4}-\d\d-\d\d$/.test(text) ? `${text}T00:00` : text);
  if (Number.isNaN(date.getTime())) return null;
  const timeZone = HAS_OFFSET.test(text) && isTimeZone(eventZone) ? eventZone : undefined;
  // A wrong year is a mistake that models make, and one that nobody would see otherwise.
  const year = date.getFullYear() === new Date().getFullYear() ? undefined : 'numeric';
  return {
    date: date.toLocaleDateString(undefined, { timeZone }),
    day: date.toLocaleDateString(undefined, {
      timeZone,
      weekday: 'long',
      month: 'long',
      day: 'numeric',
      year,
    }),
    time: date.toLocaleTimeString(undefined, { timeZone, hour: 'numeric', minute: '2-digit' }),
  };
}

export function formatEventTimeRange(startText: string, endText: string, eventZone = ''): string {
  if (!startText || !endText) return 'Missing time';
  const start = wallClock(startText, eventZone);
  const end = wallClock(endText, eventZone);
  if (!start || !end) return `${startText} - ${endText}`;
  return `${start.day}, ${start.time} - ${start.date === end.date ? '' : `${end.day}, `}${end.time}`;
}

function formatUntil(until: string): string {
  const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)/.exec(until) ?? [];
  if (!year) return until;
  return new Date(Number(year), Number(month) - 1, Number(day)).toLocaleDateString(undefined, {
    dateStyle: 'medium',
  });
}

function weekdayName(code: string): string {
  const aSunday = new Date(2023, 0, 1);
  aSunday.setDate(1 + WEEKDAYS.indexOf(code));
  return aSunday.toLocaleDateString(undefined, { weekday: 'long' });
}

/** Limits other than weekdays, such as a month's third Friday, stand as they are: without them the rule would name other days. */
function describeLimits(parts: Map<string, string>): string {
  const days = parts.get('BYDAY')?.toUpperCase().split(',') ?? [];
  const arePlain = days.every((code) => WEEKDAYS.includes(code));
  const others = [...parts].filter(([key]) => key.startsWith('BY') && !(arePlain && key === 'BYDAY'));
  const named = arePlain && days.length > 0 ? ` on ${days.map(weekdayName).join(', ')}` : '';
  return others.length > 0 ? `${named} (${others.map((part) => part.join('=')).join('; ')})` : named;
}

export function describeRecurrenceRule(rule: string): string {
  const parts = new Map<string, string>();
  for (const part of rule.replace(/^RRULE:/, '').split(';')) {
    const [key, value, ...more] = part.split('=');
    if (key && value && more.length === 0) parts.set(key.toUpperCase(), value);
  }
  const [adverb, units] = FREQUENCY_WORDS.get(parts.get('FREQ')?.toUpperCase() ?? '') ?? [];
  if (!adverb) return rule;

  const interval = Number(parts.get('INTERVAL'));
  const count = Number(parts.get('COUNT'));
  const until = parts.get('UNTIL');
  return [
    `Repeats ${interval > 1 ? `every ${interval} ${units}` : adverb}${describeLimits(parts)}`,
    count > 0 && `${count} ${count === 1 ? 'time' : 'times'}`,
    until && `until ${formatUntil(until)}`,
  ]
    .filter(Boolean)
    .join(', ');
}

export function guestInitials(guest: string): string {
  const words = guest.replace(/@.*/, '').match(/\p{L}+/gu) ?? ['?'];
  return words
    .slice(0, 2)
    .map((word) => word.charAt(0).toUpperCase())
    .join('');
}
