import { expect, test } from 'vitest';
import { getAutomationWarnings } from './cadence-warnings';
import { type CronScheduleState, reconcileCronSchedule } from './cron-reconciliation';
import {
  getMostRecentScheduledDate,
  getNextAutomationRunDates,
  toAutomationNextRunIsos,
} from './cron-schedule';
import { validateAutomationCron } from './cron-validation';
import { cronToScheduleForm, formatShortSchedule, scheduleFormToCron } from './schedule-form';
import { formatAutomationSchedule, getScheduleProblem } from './schedule-labels';

test('slots and words follow the zone of the schedule', () => {
  expect(toAutomationNextRunIsos('0 9 * * 1-5', 'Europe/Paris', 2, Date.parse('2026-03-27T15:00Z'))).toEqual([
    '2026-03-30T07:00:00.000Z',
    '2026-03-31T07:00:00.000Z',
  ]);
  expect(formatAutomationSchedule('0 15 * * 5', 'UTC')).toBe('At 03:00 PM, only on Friday (UTC)');
});

test.each([
  ['0 9 * *', 'exactly 5 fields'],
  ['0 0 9 * * *', 'exactly 5 fields'],
  ['0 9 1 * 1', 'Cannot use both dayOfMonth and dayOfWeek together in strict mode!'],
  ['H 9 * * *', 'must not contain "H"'],
  ['*/90 * * * *', 'Cron step 90 is longer than its field'],
])('refuses %j', (cron, message) => {
  expect(() => validateAutomationCron(cron)).toThrow(message);
});

test.each(['*/60 * * * *', '0 9 * MAR THU', '0 9 L * *', '0 9 * * 1#2'])('accepts %j', (cron) => {
  validateAutomationCron(cron);
  expect(getScheduleProblem(cron)).toBeUndefined();
});

test.each([
  ['0 9 * * *', '2026-04-03T21:00Z', ['04-03T22:00', '04-04T22:30']],
  ['0 * * * *', '2026-04-04T13:30Z', ['04-04T14:00', '04-04T15:30']],
  ['*/15 * * * *', '2026-10-03T15:00Z', ['10-03T15:15', '10-03T15:30', '10-03T15:45']],
  ['10 2 * * *', '2026-10-03T00:00Z', ['10-03T15:10', '10-04T15:10']],
])('%j goes on where the clock changes by half an hour', (cron, from, slots) => {
  const zone = 'Australia/Lord_Howe';
  const dates = getNextAutomationRunDates(cron, zone, slots.length, Date.parse(from));
  expect(dates.map((date) => date.toISOString().slice(5, 16))).toEqual(slots);
  expect(getMostRecentScheduledDate(cron, zone, dates[1])).toEqual(dates[0]);
});

test.each([
  ['* * * * *', 'high-frequency', '1 minute (about 1440 runs/day)'],
  ['*/30 * * * *', 'high-frequency', '30 minutes (about 48 runs/day)'],
  ['0 * * * *', 'high-frequency', '1 hour (about 24 runs/day)'],
  ['0 */4 * * *', 'frequent', '4 hours (about 6 runs/day)'],
  ['0 9,10 * * *', 'frequent', '12 hours (about 2 runs/day)'],
])('warns about %j', (cron, code, cadence) => {
  expect(getAutomationWarnings({ cron })).toEqual([
    { code, message: expect.stringContaining(`every ${cadence}`) },
  ]);
});

test('a daily schedule gets no warning', () => {
  expect(getAutomationWarnings({ cron: '0 9 * * *', timezone: 'America/New_York' })).toEqual([]);
});

const at = (time: string) => Date.parse(`2026-03-05T${time}Z`);
const state = (evaluated: string, scheduled: string | undefined, next: string): CronScheduleState => ({
  lastEvaluatedAt: at(evaluated),
  lastScheduledFor: scheduled === undefined ? undefined : at(scheduled),
  lastLocalTime: scheduled === undefined ? undefined : at(scheduled),
  nextRunAt: at(next),
});
const afterTen = state('10:00', '10:00', '11:00');
const daysAhead = { ...afterTen, lastEvaluatedAt: Date.parse('2027-03-05T10:00Z') };

test.each([
  ['a first look in the minute of a slot', null, '10:00:40', '10:00', afterTen],
  ['a first look just after one', null, '10:01', undefined, state('10:01', undefined, '11:00')],
  ['the same minute again', afterTen, '10:00:59', undefined, undefined],
  ['one slot', afterTen, '11:02', '11:00', state('11:02', '11:00', '12:00')],
  ['three missed slots', afterTen, '13:30', '13:00', state('13:30', '13:00', '14:00')],
  ['missed slots up to this minute', afterTen, '13:00', '13:00', state('13:00', '13:00', '14:00')],
  ['a clock set back', afterTen, '08:30', undefined, undefined],
  ['a clock that was days ahead', daysAhead, '10:00', '10:00', afterTen],
])('an hourly schedule at %s', (_case, previousState, now, slot, nextState) => {
  expect(reconcileCronSchedule({ cron: '0 * * * *', timezone: 'UTC', now: at(now), previousState })).toEqual(
    slot ? { kind: 'run', scheduledFor: at(slot), nextState } : { kind: 'none', nextState },
  );
});

const MONDAY_9 = '0 9 * * 1';
test.each([
  ['repeats no weekly run', MONDAY_9, 'Europe/Paris', '02T08:00', 'America/New_York', '04T10:00', undefined],
  ['repeats no weekly run', MONDAY_9, 'Asia/Tokyo', '02T00:00', 'America/Los_Angeles', '02T18:00', undefined],
  ['catches up a weekly run', MONDAY_9, 'Europe/Paris', '02T08:00', 'Asia/Tokyo', '09T05:00', '09T00:00'],
  [
    'catches up a daily run',
    '0 9 * * *',
    'America/Los_Angeles',
    '02T17:00',
    'Asia/Tokyo',
    '03T05:00',
    '03T00:00',
  ],
  [
    'catches up the second run',
    '0 9,17 * * *',
    'Europe/Paris',
    '02T08:00',
    'Asia/Kolkata',
    '02T12:00',
    '02T11:30',
  ],
  [
    'loses no hourly run',
    '0 * * * *',
    'Europe/Paris',
    '02T08:00',
    'America/New_York',
    '02T09:00',
    '02T09:00',
  ],
])('a journey %s: %j from %s on %s to %s on %s', (_case, cron, home, lastRun, away, arrival, slot) => {
  const instant = (time: string) => Date.parse(`2026-03-${time}Z`);
  const { nextState } = reconcileCronSchedule({ cron, timezone: home, now: instant(lastRun) });
  const trip = { cron, timezone: away, now: instant(arrival), previousState: nextState };
  expect(reconcileCronSchedule(trip)).toMatchObject(
    slot ? { kind: 'run', scheduledFor: instant(slot) } : { kind: 'none' },
  );
});

test.each([
  [MONDAY_9, 'America/New_York', '02T08:00', '09T13:00'],
  ['0 9,17 * * *', 'Pacific/Honolulu', '02T16:00', '03T19:00'],
])('a computer that stays awake on a journey west repeats no run of %j', (cron, away, lastRun, nextRun) => {
  const instant = (time: string) => Date.parse(`2026-03-${time}Z`);
  let { nextState } = reconcileCronSchedule({ cron, timezone: 'Europe/Paris', now: instant(lastRun) });
  const runs: number[] = [];
  for (let now = instant(lastRun); now <= instant(nextRun); now += 3_600_000) {
    const decision = reconcileCronSchedule({ cron, timezone: away, now, previousState: nextState });
    nextState = decision.nextState ?? nextState;
    if (decision.kind === 'run') runs.push(decision.scheduledFor);
  }
  expect(runs).toEqual([instant(nextRun)]);
});

test.each([
  ['15 */2 * * *', 'every 2 hours at :15'],
  ['0 * * * *', 'every hour'],
  ['0 9 * * 1-5', '9am on weekdays'],
  ['30 14 * * 3', '2:30pm on Wed'],
  ['0 0 * * *', '12am every day'],
  ['5 12 22 * *', '12:05pm on the 22nd'],
  ['0 9 11 * *', '9am on the 11th'],
])('%j survives the form and reads %j', (cron, text) => {
  expect(scheduleFormToCron(cronToScheduleForm(cron))).toBe(cron);
  expect(formatShortSchedule(cron)).toBe(text);
});

test.each([
  '',
  '*/15 * * * *',
  '5,35 9 * * *',
  '0 9-17 * * *',
  '0 9 1 6 *',
  '0 9 * * 1,3,5',
  '0 * * * 1',
  '0 */5 * * *',
])('no words are put on %j', (cron) => expect(formatShortSchedule(cron)).toBe(cron));
