/*
 * Turns session timestamps into calendar figures. Creation and last-message times become local day
 * keys, countSessionsByDay tallies them in a map, and that map serves both the busiest day and,
 * through its keys, the longest streak. No clock is read here, so the caller passes in the current
 * time.
 */
import type { SessionStamp, UsageStats } from '@ostral/core/sessions/usage-stats';

const DAY_MS = 24 * 60 * 60 * 1000;

/**
 * The zero padding makes text order equal date order, which the sort in computeLongestStreakDays
 * relies on.
 */
function toLocalDayKey(time: number): string {
  const date = new Date(time);
  const pad = (value: number, digits = 2) => String(value).padStart(digits, '0');
  return `${pad(date.getFullYear(), 4)}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;
}

/** A session counts on the day of its creation and on that of its last message. */
export function countSessionsByDay(stamps: readonly SessionStamp[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { createdAt, lastMessageAt } of stamps) {
    // The set keeps a session created and last used on one day from counting twice there.
    const days = new Set([createdAt, lastMessageAt].filter((time) => time !== null).map(toLocalDayKey));
    for (const day of days) counts.set(day, (counts.get(day) ?? 0) + 1);
  }
  return counts;
}

export function computeLongestStreakDays(dayKeys: Iterable<string>): number {
  let longest = 0;
  let streak = 0;
  let previous = Number.NaN;
  for (const key of [...dayKeys].sort()) {
    // A bare date parses as UTC, where no day is made shorter or longer by daylight saving.
    const midnight = Date.parse(key);
    // NaN equals nothing, so the first key starts a streak of 1. A repeated key would reset the
    // streak too, so keys must be distinct, as those of a map are.
    streak = midnight - previous === DAY_MS ? streak + 1 : 1;
    longest = Math.max(longest, streak);
    previous = midnight;
  }
  return longest;
}

export function findBusiestDay(sessionsByDay: ReadonlyMap<string, number>): UsageStats['busiestDay'] {
  let busiest: UsageStats['busiestDay'] = null;
  for (const [dateKey, sessionCount] of sessionsByDay) {
    // On a tie the day met first in the map stays.
    if (!busiest || sessionCount > busiest.sessionCount) busiest = { dateKey, sessionCount };
  }
  return busiest;
}

export function computeAvgMessagesPerWeek(
  userMessages: number,
  firstSessionAt: number | null,
  now: number,
): number {
  if (firstSessionAt === null) return 0;
  // An age below one week counts as one, so 10 messages in 3 days give 10, not 23.
  return Math.round(userMessages / Math.max(1, (now - firstSessionAt) / (7 * DAY_MS)));
}
