/*
 * Turns a cron expression into the few values that schedule controls can hold, and back again.
 * Reading may lose something, and a cron that cannot be read gives the default form instead of an
 * error. Exactness is therefore judged by a round trip: the form is written out as cron and
 * compared with the fields it came from. Short wording is made only after that comparison
 * succeeds, so reading and writing have to change together.
 */
import { splitCronFields } from './cron-schedule';

/** A schedule as its controls show it. Fields that the frequency does not read keep their values. */
export interface ScheduleForm {
  frequency: 'interval' | 'daily' | 'weekdays' | 'weekly' | 'monthly';
  hour: number;
  minute: number;
  /** 0 is Sunday. */
  dayOfWeek: number;
  dayOfMonth: number;
  intervalHours: number;
}

/** The steps that divide a day evenly. */
export const INTERVAL_HOUR_CHOICES = [1, 2, 3, 4, 6, 8, 12];

export const WEEKDAY_NAMES = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

export function defaultScheduleForm(): ScheduleForm {
  return { frequency: 'daily', hour: 9, minute: 0, dayOfWeek: 1, dayOfMonth: 1, intervalHours: 4 };
}

function leadingNumber(field: string): number | undefined {
  return /^\d/.test(field) ? Number.parseInt(field, 10) : undefined;
}

/**
 * The day, month and weekday fields must all be "*", so "0 * * * 1" is no interval although its
 * hour is "*".
 */
function detectHourInterval(cron: string): number | undefined {
  const [, hour = '', ...days] = splitCronFields(cron);
  if (days.some((field) => field !== '*')) return undefined;
  if (hour === '*') return 1;
  return /^\*\/\d+$/.test(hour) ? Number(hour.slice(2)) : undefined;
}

/** The largest choice that is not longer than the step. */
function nearestIntervalChoice(hours: number): number {
  // `findLast` relies on the choices being in ascending order: a step of 5 gives 4, and one of 30
  // gives 12.
  return INTERVAL_HOUR_CHOICES.findLast((choice) => choice <= hours) ?? 1;
}

/** The nearest form; `isExactScheduleForm` tells whether anything was lost. */
export function cronToScheduleForm(cron: string): ScheduleForm {
  const fallback = defaultScheduleForm();
  const fields = splitCronFields(cron);
  // The month is skipped, so "0 9 1 6 *" reads as monthly on the 1st and fails the exactness
  // check, which gets "0 9 1 * *" back.
  const [minuteField = '', hourField = '', dayOfMonth = '', , dayOfWeek = ''] = fields;
  const minute = leadingNumber(minuteField);
  if (fields.length !== 5 || minute === undefined) return fallback;

  const interval = detectHourInterval(cron);
  if (interval)
    return {
      ...fallback,
      frequency: 'interval',
      intervalHours: nearestIntervalChoice(interval),
      hour: 0,
      minute,
    };

  const hour = leadingNumber(hourField);
  if (hour === undefined) return fallback;
  const daily = { ...fallback, hour, minute };
  if (dayOfMonth === '*' && dayOfWeek === '1-5') return { ...daily, frequency: 'weekdays' };
  if (dayOfMonth === '*' && /^[0-6]$/.test(dayOfWeek))
    return { ...daily, frequency: 'weekly', dayOfWeek: Number(dayOfWeek) };
  if (/^\d+$/.test(dayOfMonth) && dayOfWeek === '*')
    return { ...daily, frequency: 'monthly', dayOfMonth: Number(dayOfMonth) };
  return daily;
}

export function scheduleFormToCron({
  frequency,
  minute,
  hour,
  dayOfWeek,
  dayOfMonth,
  intervalHours,
}: ScheduleForm): string {
  switch (frequency) {
    case 'interval':
      return `${minute} ${intervalHours === 1 ? '*' : `*/${intervalHours}`} * * *`;
    case 'daily':
      return `${minute} ${hour} * * *`;
    case 'weekdays':
      return `${minute} ${hour} * * 1-5`;
    case 'weekly':
      return `${minute} ${hour} * * ${dayOfWeek}`;
    case 'monthly':
      return `${minute} ${hour} ${dayOfMonth} * *`;
  }
}

/** Whether the controls can say all that the cron says. */
export function isExactScheduleForm(cron: string): boolean {
  const canonical = splitCronFields(cron).map((field) =>
    field === '*/1' ? '*' : field.replace(/^0(?=\d)/, ''),
  );
  return canonical.join(' ') === scheduleFormToCron(cronToScheduleForm(cron));
}

export const twoDigits = (value: number): string => String(value).padStart(2, '0');

export function formatOrdinal(day: number): string {
  const isTeen = day % 100 >= 11 && day % 100 <= 13;
  // 22 % 10 picks "nd"; 4 to 9 lie beyond the list and get "th", as do 11 to 13 by the teen check.
  return `${day}${(!isTeen && ['th', 'st', 'nd', 'rd'][day % 10]) || 'th'}`;
}

/** "9am on weekdays", or the cron itself where no such words would be exact. */
export function formatShortSchedule(cron: string): string {
  if (!isExactScheduleForm(cron)) return cron;
  const { frequency, minute, hour, dayOfWeek, dayOfMonth, intervalHours } = cronToScheduleForm(cron);
  const minutes = minute > 0 ? `:${twoDigits(minute)}` : '';
  // Hour 0 gives 12am, 12 gives 12pm and 14 gives 2pm.
  const time = `${hour % 12 || 12}${minutes}${hour < 12 ? 'am' : 'pm'}`;
  switch (frequency) {
    case 'interval':
      return `every ${intervalHours === 1 ? 'hour' : `${intervalHours} hours`}${minutes && ` at ${minutes}`}`;
    case 'daily':
      return `${time} every day`;
    case 'weekdays':
      return `${time} on weekdays`;
    case 'weekly':
      return `${time} on ${WEEKDAY_NAMES[dayOfWeek]?.slice(0, 3)}`;
    case 'monthly':
      return `${time} on the ${formatOrdinal(dayOfMonth)}`;
  }
}
