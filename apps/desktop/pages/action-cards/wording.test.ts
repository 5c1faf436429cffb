import { expect, onTestFinished, test, vi } from 'vitest';
import { describeRecurrenceRule, formatEventTimeRange } from './calendar/event-wording';
import { formatRelativeTimeAgo } from './review-queue/card-items';
import { formatWatcherExpiry } from './watchers/format-watcher-expiry';

const NOW = new Date(2026, 0, 5).getTime();
const DAY = 86_400;

test.each([
  [44, 'just now', 'expiring now'],
  [89, '1m ago', 'expires in 1m'],
  [5400, '2h ago', 'expires in 1h'],
  [30 * DAY - 3600, '30d ago', 'expires in 29d'],
  [362 * DAY, '362d ago', 'expires in 1y'],
])('words %i seconds', (seconds, past, future) => {
  expect(formatRelativeTimeAgo(NOW - seconds * 1000, NOW)).toBe(past);
  expect(formatWatcherExpiry(new Date(NOW + seconds * 1000).toISOString(), NOW)).toBe(future);
});

test.each([
  ['RRULE:FREQ=WEEKLY;INTERVAL=0;COUNT=1', 'Repeats weekly, 1 time'],
  ['freq=DAILY;INTERVAL=2;COUNT=3', 'Repeats every 2 days, 3 times'],
  ['FREQ=WEEKLY;BYDAY=MO,FR;COUNT=3', 'Repeats weekly on Monday, Friday, 3 times'],
  ['FREQ=MONTHLY;BYDAY=3FR', 'Repeats monthly (BYDAY=3FR)'],
  ['COUNT=3', 'COUNT=3'],
])('describes the rule %s', (rule, words) => {
  expect(describeRecurrenceRule(rule)).toBe(words);
});

test("an event's times are those of the zone that its card names, with the year where that is another", () => {
  vi.setSystemTime(NOW);
  onTestFinished(() => void vi.useRealTimers());
  expect(formatEventTimeRange('2026-05-04T14:00:00Z', '2026-05-04T16:00:00Z', 'Asia/Tokyo')).toMatch(
    /^Monday, May 4, 11:00\sPM - Tuesday, May 5, 1:00\sAM$/,
  );
  expect(formatEventTimeRange('2025-05-04T14:00', '2025-05-04T15:00')).toMatch(/^Sunday, May 4, 2025, 2:00/);
  expect(formatEventTimeRange('2026-05-04T14:00', 'later')).toBe('2026-05-04T14:00 - later');
});
