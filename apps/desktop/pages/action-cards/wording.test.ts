/*
 * Checks the words that action cards use for relative times, recurrence rules and event times,
 * mostly as tables of input and expected text. The clock is set to one fixed moment before each
 * test, because the wording of dates depends on the current year and day. Tests that depend on the
 * user's own time zone also set that to Berlin and undo it afterwards.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import {
  describeRecurrenceRule,
  formatEventTimeRange,
  formatOwnTimeRange,
  isEventOver,
} from './calendar/event-wording';
import { formatRelativeTimeAgo } from './review-queue/card-items';
import { formatWatcherExpiry } from './watchers/format-watcher-expiry';

/**
 * Monday, January 5, 2026, at midnight in the zone of the machine, as months count from 0.
 */
const NOW = new Date(2026, 0, 5).getTime();
/**
 * In seconds, like the first column of the table below, which is multiplied by 1000 where it is
 * used.
 */
const DAY = 86_400;

// A year is left out only of days that are still to come in this one.
beforeEach(() => void vi.setSystemTime(NOW));
// The mocked date would otherwise outlive the test that needed it.
afterEach(() => void vi.useRealTimers());

// Each distance is tried backwards and forwards, since the two directions round differently: 5400
// seconds are 90 minutes, which read as 2h ago but as 1h left. The last row has 362 days, too many
// for months and too few for a full 365, and still must not give 0y.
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

// Parts that can't be put into words are kept in brackets, and a rule that can't be worded at all
// comes back unchanged, so nothing is dropped silently. UNTIL in UTC is told in the zone passed
// below: 03:59 on June 1 is 11:59 PM on May 31 in New York.
test.each([
  ['RRULE:FREQ=WEEKLY;INTERVAL=0;COUNT=1', 'Repeats weekly, 1 time'],
  ['freq=DAILY;INTERVAL=2;COUNT=3', 'Repeats every 2 days, 3 times'],
  ['FREQ=WEEKLY;BYDAY=MO,FR;COUNT=3', 'Repeats weekly on Monday, Friday, 3 times'],
  ['FREQ=MONTHLY;BYDAY=3FR,-1MO,TU', 'Repeats monthly on the third Friday, the last Monday, every Tuesday'],
  ['FREQ=MONTHLY;BYDAY=5FR', 'Repeats monthly (BYDAY=5FR)'],
  ['FREQ=MONTHLY;BYDAY=FR', 'Repeats monthly on every Friday'],
  ['FREQ=MONTHLY;BYDAY=MO,TU;BYSETPOS=-1', 'Repeats monthly on the last day of these: Monday, Tuesday'],
  ['FREQ=MONTHLY;BYMONTHDAY=15,31', 'Repeats monthly on the 15th, the 31st (where there is one)'],
  ['FREQ=MONTHLY;BYMONTHDAY=-1', 'Repeats monthly on the last day'],
  ['FREQ=YEARLY;BYMONTH=3;BYDAY=-1SU', 'Repeats yearly on the last Sunday in March'],
  ['FREQ=YEARLY;BYMONTHDAY=15', 'Repeats yearly (BYMONTHDAY=15)'],
  ['FREQ=MONTHLY;BYDAY=FR;BYMONTHDAY=13', 'Repeats monthly on every Friday (BYMONTHDAY=13)'],
  ['FREQ=MONTHLY;BYMONTHDAY=1,2;BYSETPOS=-1', 'FREQ=MONTHLY;BYMONTHDAY=1,2;BYSETPOS=-1'],
  ['FREQ=WEEKLY;INTERVAL=2;BYDAY=SU;WKST=SU', 'Repeats every 2 weeks on Sunday (WKST=SU)'],
  ['FREQ=DAILY;COUNT=300;COUNT=3', 'Repeats daily (COUNT=3), 300 times'],
  ['FREQ=DAILY;UNTIL=20270601', 'Repeats daily, until Tuesday, June 1, 2027'],
  ['FREQ=DAILY;UNTIL=20270601T035959Z', 'Repeats daily, until Monday, May 31, 2027, 11:59 PM'],
  [
    'EXDATE;TZID=America/New_York:20260202T180000,20260209T180000',
    'except Monday, February 2, 6:00 PM and Monday, February 9, 6:00 PM',
  ],
  ['RDATE;VALUE=DATE:20260202', 'also Monday, February 2'],
  ['EXDATE;TZID=Asia/Tokyo:20260202T180000', 'EXDATE;TZID=Asia/Tokyo:20260202T180000'],
  ['COUNT=3', 'COUNT=3'],
])('describes the rule %s', (rule, words) => {
  // Formatted times can have a narrow no-break space before AM or PM. It matches \s, so the
  // expected texts can be written with plain spaces.
  expect(describeRecurrenceRule(rule, 'America/New_York').replace(/\s/g, ' ')).toBe(words);
});

// An exclusion only works if it hits the exact start of an occurrence. A series from 09:00Z on
// March 2 begins at 10:00 in Berlin, and on April 6, in summer time, 10:00 is 08:00Z, so that row
// carries no remark. 09:00Z would be 11:00 and miss.
test.each([
  // The offset of winter, which is another hour in April.
  [
    'EXDATE:20260406T090000Z',
    '2026-03-02T10:00',
    'Monday, April 6, 11:00 AM (still takes place, as it begins at another time)',
  ],
  [
    'EXDATE;VALUE=DATE:20260406',
    '2026-03-02T10:00',
    'Monday, April 6 (still takes place, as it begins at another time)',
  ],
  ['EXDATE:20260406T080000Z', '2026-03-02T09:00:00Z', 'Monday, April 6, 10:00 AM'],
  ['EXDATE;VALUE=DATE:20260406', '2026-03-02', 'Monday, April 6'],
])('says what %s leaves out of a series from %s', (rule, start, left) => {
  expect(describeRecurrenceRule(rule, 'Europe/Berlin', start).replace(/\s/g, ' ')).toBe(`except ${left}`);
});

// The end of an all-day event is the first day after it, so May 29 to June 1 reads as ending on
// May 31. Text that is no real date, such as June 31, is shown as it came and not moved to July 1.
test.each([
  [
    '2026-05-04T14:00:00Z',
    '2026-05-04T16:00:00Z',
    'Asia/Tokyo',
    'Monday, May 4, 11:00 PM - Tuesday, May 5, 1:00 AM',
  ],
  ['2026-05-04 14:00-0400', '2026-05-04 15:00-0400', '', 'Monday, May 4, 8:00 PM GMT+2 - 9:00 PM GMT+2'],
  // In Berlin the clocks skip this hour.
  ['2026-03-29T02:30', '2026-03-29T02:45', 'Asia/Tokyo', 'Sunday, March 29, 2:30 AM - 2:45 AM'],
  ['2025-05-04T14:00', '2025-05-04T15:00', '', 'Sunday, May 4, 2025, 2:00 PM - 3:00 PM'],
  ['2026-01-03T14:00', '2026-01-03T15:00', '', 'Saturday, January 3, 2026, 2:00 PM - 3:00 PM'],
  ['2026-05-02', '2026-05-03', 'Asia/Tokyo', 'Saturday, May 2, all day'],
  ['2026-05-29', '2026-06-01', '', 'Friday, May 29 - Sunday, May 31, all day'],
  ['2026-05-02', '2026-05-02', '', 'Saturday, May 2, 12:00 AM - 12:00 AM'],
  ['2026-05-04T14:00', 'May 5', '', '2026-05-04T14:00 - May 5'],
  ['2026-06-31T14:00', '2026-06-31T15:00', '', '2026-06-31T14:00 - 2026-06-31T15:00'],
])('an event from %s to %s in the zone "%s" is shown at the time that leaves', (start, end, zone, shown) => {
  // Times with an offset but no zone are told by the user's clock, which must therefore be the
  // same on every machine: 14:00-0400 is 8:00 PM in Berlin.
  vi.stubEnv('TZ', 'Europe/Berlin');
  // Registered before the assertion, so the zone is restored even when that fails.
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(formatEventTimeRange(start, end, zone).replace(/\s/g, ' ')).toBe(shown);
});

// The second line is wanted only where it tells something new. Paris shares Berlin's clock, an
// empty zone names no other one and a whole day has no hour, so these give undefined. 18:30 in New
// York is 22:30Z in May, hence 12:30 AM on the next day.
test.each([
  ['2026-05-04T18:30', 'America/New_York', 'Tuesday, May 5, 12:30 AM GMT+2 - 1:30 AM GMT+2'],
  ['2026-05-04T18:30:00-04:00', 'America/New_York', 'Tuesday, May 5, 12:30 AM GMT+2 - 1:30 AM GMT+2'],
  // On the day on which summer time begins there, three weeks before it does here.
  ['2026-03-08T03:30', 'America/New_York', 'Sunday, March 8, 8:30 AM GMT+1 - 9:30 AM GMT+1'],
  ['2026-05-04T18:30', 'Europe/Paris', undefined],
  ['2026-05-04T18:30', '', undefined],
  ['2026-05-04', 'America/New_York', undefined],
])('an event at %s in the zone "%s" is also shown by the clock of a user in Berlin', (start, zone, shown) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  onTestFinished(() => void vi.unstubAllEnvs());
  // Makes the end one hour later than the start: T18 becomes T19, and T03 becomes T04 thanks to
  // the padding. A plain date has no T and stays the same. A start at 23 would give T24, so the
  // rows avoid it.
  const end = start.replace(/T\d\d/, (hour) => `T${String(Number(hour.slice(1)) + 1).padStart(2, '0')}`);
  // The optional call lets undefined through to the comparison for rows that expect no text.
  expect(formatOwnTimeRange(start, end, zone)?.replace(/\s/g, ' ')).toBe(shown);
});

// The end itself already counts as over, so each row has the minute before it and the end. An
// offset in the text wins over the zone: 10:00+01:00 is 09:00Z even with Tokyo given. A whole day
// ends at midnight in the zone, for Tokyo 15:00Z on the day before.
test.each([
  ['2026-01-05T10:00', 'Europe/London', '09:59Z', '10:00Z'],
  ['2026-01-05T10:00:00', 'Asia/Tokyo', '00:59Z', '01:00Z'],
  ['2026-01-05T10:00:00+01:00', 'Asia/Tokyo', '08:59Z', '09:00Z'],
  ['2026-01-05', 'Asia/Tokyo', '2026-01-04T14:59Z', '2026-01-04T15:00Z'],
])('an event that ends at %s in %s is over from then on', (end, zone, ...times) => {
  // A bare time belongs to January 5 in UTC. The last row spells out its date because its moments
  // fall on January 4.
  const [before, after] = times.map((time) => Date.parse(time.includes('T') ? time : `2026-01-05T${time}`));
  expect([before!, after!].map((now) => isEventOver(end, zone, now))).toEqual([false, true]);
});
