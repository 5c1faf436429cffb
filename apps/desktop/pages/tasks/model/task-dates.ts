import { localDateFormat } from '../../ui/local-date-format';

type TimeOfDay = [hours: number, minutes?: number, seconds?: number, milliseconds?: number];

/** A local time, counted in calendar days so that a change of daylight saving time does not shift it. */
export function localTime(from: number, daysAhead: number, ...[hours, ...rest]: TimeOfDay): number {
  const date = new Date(from);
  date.setDate(date.getDate() + daysAhead);
  return date.setHours(hours, rest[0] ?? 0, rest[1] ?? 0, rest[2] ?? 0);
}

export const startOfDay = (from: number, daysAhead = 0) => localTime(from, daysAhead, 0);

/** When a task is due for which only the day was chosen. It stays due on that day wherever the user travels. */
export const endOfDay = (from: number, daysAhead = 0) => localTime(from, daysAhead, 23, 59, 59, 999);

/** What is due before it belongs to today: an overdue task stays there until it is done or gets another date. */
export const startOfTomorrow = (now: number) => startOfDay(now, 1);

export const toIsoTime = (time: number) => new Date(time).toISOString();

/** Nothing for a text that is not a time. */
export function parseTime(text: string | null | undefined): number | undefined {
  const time = Date.parse(text ?? '');
  return Number.isNaN(time) ? undefined : time;
}

/** At five, when a follow-up that is put off to that day runs. Of the date of a task, only the day counts. */
export function schedulePresets(now = Date.now()): { label: string; time: number }[] {
  const daysAhead = { Today: 0, Tomorrow: 1, 'This week': (7 - new Date(now).getDay()) % 7 };
  return Object.entries(daysAhead).map(([label, days]) => ({ label, time: localTime(now, days, 17) }));
}

const CLOCK = { hour: 'numeric', minute: '2-digit' } as const;
const DAY = { month: 'short', day: 'numeric' } as const;
const clock = localDateFormat('en-US', CLOCK);
const monthDay = localDateFormat('en-US', DAY);
const monthDayTime = localDateFormat('en-US', { ...DAY, ...CLOCK });
const monthDayYear = localDateFormat('en-US', { ...DAY, year: 'numeric' });

const isSameYear = (a: number, b: number) => new Date(a).getFullYear() === new Date(b).getFullYear();

/** Without a time where only the day was chosen. */
export function formatStagedTime(time: number, now = Date.now()): string {
  const isDay = time === endOfDay(time);
  const withTime = (day: string) => (isDay ? day : `${day} ${clock(time)}`);
  if (startOfDay(time) === startOfDay(now)) return withTime('Today');
  if (startOfDay(time) === startOfDay(now, 1)) return withTime('Tomorrow');
  if (!isSameYear(time, now)) return monthDayYear(time);
  return isDay ? monthDay(time) : monthDayTime(time);
}

function ordinalSuffix(day: number): string {
  return day >= 11 && day <= 13 ? 'th' : (['th', 'st', 'nd', 'rd'][day % 10] ?? 'th');
}

export function formatDueDayLabel(time: number, now = Date.now()): string {
  if (startOfDay(time) === startOfDay(now)) return 'Today';
  const text = isSameYear(time, now) ? monthDay(time) : monthDayYear(time);
  return text.replace(/\b\d{1,2}\b/, (day) => `${day}${ordinalSuffix(Number(day))}`);
}

export function formatBriefAge(generatedAt: string | null | undefined, now: number): string | undefined {
  const time = parseTime(generatedAt);
  if (time === undefined) return undefined;
  const minutes = Math.floor((now - time) / 60_000);
  if (minutes < 1) return 'now';
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}
