/*
 * Checks automation schedules from the cron text to the words, warnings and run times made of it.
 * Most cases are tables of a cron and its expected outcome, with fixed instants passed in wherever
 * slots are computed, so that those results do not depend on the day of the run. The
 * reconciliation cases hand over a previous state and compare both the slot to run and the state
 * to keep for the next call.
 */
import { expect, test } from 'vitest';
import { getAutomationWarnings } from './cadence-warnings';
import { type CronScheduleState, reconcileCronSchedule } from './cron-reconciliation';
import { toAutomationNextRunIsos } from './cron-schedule';
import { validateAutomationCron } from './cron-validation';
import { cronToScheduleForm, formatShortSchedule, scheduleFormToCron } from './schedule-form';
import { formatAutomationSchedule, getScheduleProblem } from './schedule-labels';

test('slots and words follow the zone of the schedule', () => {
  // The start is a Friday, 16:00 in Paris, so the next weekday slot is Monday. Summer time began
  // on the Sunday between, which makes 9:00 there 07:00 UTC and not 08:00.
  expect(toAutomationNextRunIsos('0 9 * * 1-5', 'Europe/Paris', 2, Date.parse('2026-03-27T15:00Z'))).toEqual([
    '2026-03-30T07:00:00.000Z',
    '2026-03-31T07:00:00.000Z',
  ]);
  expect(formatAutomationSchedule('0 15 * * 5', 'UTC')).toBe('At 03:00 PM, only on Friday (UTC)');
});

test.each([
  ['0 9 */14 * *', 'At 09:00 AM, on day 1, 15, and 29 of the month'],
  ['0 9 * * */2', 'At 09:00 AM, only on Sunday, Tuesday, Thursday, and Saturday'],
  ['0 */7 * * 1', 'At 12:00 AM, 07:00 AM, 02:00 PM and 09:00 PM, only on Monday'],
  ['*/45 * * * *', 'At 0 and 45 minutes past the hour'],
  ['*/20 */6 * * *', 'Every 20 minutes, every 6 hours'],
])('the words for %j name its very slots', (cron, words) => {
  expect(formatAutomationSchedule(cron, 'UTC')).toBe(`${words} (UTC)`);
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
  // What validation accepts must also work once stored: this call resolves the zone, parses the
  // cron and puts it into words, and would return the message of whatever threw.
  expect(getScheduleProblem(cron)).toBeUndefined();
});

test('a daily schedule goes on where the clock changes by half an hour', () => {
  const slots = toAutomationNextRunIsos(
    '0 9 * * *',
    'Australia/Lord_Howe',
    2,
    Date.parse('2026-04-03T21:00Z'),
  );
  // The offset falls from +11:00 to +10:30 between the two slots, so 9:00 local time comes 24.5
  // hours later.
  expect(slots).toEqual(['2026-04-03T22:00:00.000Z', '2026-04-04T22:30:00.000Z']);
});

test('nightly runs missed over a weekend run as that of the night whose clocks skipped its hour', () => {
  const march = (time: string) => Date.parse(`2026-03-${time}Z`);
  const schedule = { cron: '0 2 * * *', timezone: 'Europe/Berlin' };
  // 01:00 UTC is 02:00 in Berlin on the 27th, so this first look falls on a slot and yields the
  // state from which the weekend is missed.
  const { nextState } = reconcileCronSchedule({ ...schedule, now: march('27T01:00') });
  expect(
    reconcileCronSchedule({ ...schedule, now: march('29T08:00'), previousState: nextState }),
  ).toMatchObject({
    scheduledFor: march('29T01:00'),
  });
});

test.each([
  ['* * * * *', 'high-frequency', '1 minute (about 1440 runs/day)'],
  ['*/30 * * * *', 'high-frequency', '30 minutes (about 48 runs/day)'],
  ['0 * * * *', 'high-frequency', '1 hour (about 24 runs/day)'],
  ['0 */4 * * *', 'frequent', '4 hours (about 6 runs/day)'],
  ['0 9,10 * * *', 'frequent', '12 hours (about 2 runs/day)'],
  ['0 9,17 * * 1-4', 'frequent', '21 hours,'],
  ['0 9,17 * * 1-5', 'frequent', '17 hours,'],
])('warns about %j', (cron, code, cadence) => {
  // The cadence is an average over the slots, not the shortest gap: "0 9,10 * * *" counts as 12
  // hours. Over a week of 168 hours, 8 slots make 21 hours and 10 slots make 16.8, shown as 17.
  expect(getAutomationWarnings({ cron })).toEqual([
    { code, message: expect.stringContaining(`every ${cadence}`) },
  ]);
});

test.each(['0 9 * * *', '0 9,17 * * 1'])('%j gets no warning', (cron) => {
  expect(getAutomationWarnings({ cron, timezone: 'America/New_York' })).toEqual([]);
});

const at = (time: string) => Date.parse(`2026-03-05T${time}Z`);
const state = (evaluated: string, scheduled: string | undefined, next: string): CronScheduleState => ({
  lastEvaluatedAt: at(evaluated),
  lastScheduledFor: scheduled === undefined ? undefined : at(scheduled),
  nextRunAt: at(next),
});
const afterTen = state('10:00', '10:00', '11:00');
/**
 * A whole year ahead of the other times. Here the slot at 10:00 runs again and the state is reset,
 * whereas a clock set back by 90 minutes runs nothing and keeps the later `lastEvaluatedAt`.
 */
const daysAhead = { ...afterTen, lastEvaluatedAt: Date.parse('2027-03-05T10:00Z') };

test.each([
  ['a first look in the minute of a slot', null, '10:00:40', '10:00', afterTen],
  ['a first look just after one', null, '10:01', undefined, state('10:01', undefined, '11:00')],
  ['the same minute again', afterTen, '10:00:59', undefined, undefined],
  ['one slot', afterTen, '11:02', '11:00', state('11:02', '11:00', '12:00')],
  ['three missed slots', afterTen, '13:30', '13:00', state('13:30', '13:00', '14:00')],
  ['missed slots up to this minute', afterTen, '13:00', '13:00', state('13:00', '13:00', '14:00')],
  ['a clock set back', afterTen, '08:30', undefined, state('10:00', '10:00', '09:00')],
  ['a clock that was days ahead', daysAhead, '10:00', '10:00', afterTen],
])('an hourly schedule at %s', (_case, previousState, now, slot, nextState) => {
  // `toEqual` ignores keys that are undefined, so the case without a next state also matches a
  // result that leaves the key out.
  expect(reconcileCronSchedule({ cron: '0 * * * *', timezone: 'UTC', now: at(now), previousState })).toEqual(
    slot ? { kind: 'run', scheduledFor: at(slot), nextState } : { kind: 'none', nextState },
  );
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
