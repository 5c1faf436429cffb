/*
 * Counts sessions by local calendar day, then lays the counts over a window of thirty days that
 * ends on the day of nowMs. Days without sessions get a bar with count 0, so the number of bars
 * stays the same.
 */
import type { SessionStamp } from '@ostral/core/sessions/usage-stats';
import { eachDayOfInterval, format, startOfDay, subDays } from 'date-fns';

const CHART_DAYS = 30;

const dayKey = (time: number | Date) => format(time, 'yyyy-MM-dd');

export type SessionsPerDay = ReturnType<typeof computeSessionsPerDay>;

/** A session counts on the local day it was created and on the day it was last active. */
export function computeSessionsPerDay(stamps: readonly SessionStamp[], nowMs: number) {
  const counts = new Map<string, number>();
  for (const { createdAt, lastMessageAt } of stamps) {
    // The set keeps a session that was created and last active on one day from counting twice
    // there. Times of null or 0 are dropped.
    const days = new Set([createdAt, lastMessageAt].flatMap((time) => (time ? [dayKey(time)] : [])));
    for (const day of days) counts.set(day, (counts.get(day) ?? 0) + 1);
  }
  const rangeEnd = startOfDay(nowMs);
  // One less than the length, because the interval includes both of its ends.
  const rangeStart = subDays(rangeEnd, CHART_DAYS - 1);
  const bars = eachDayOfInterval({ start: rangeStart, end: rangeEnd }).map((date) => ({
    key: dayKey(date),
    date,
    count: counts.get(dayKey(date)) ?? 0,
  }));
  return { bars, activeDays: bars.filter(({ count }) => count > 0).length, rangeStart, rangeEnd };
}
