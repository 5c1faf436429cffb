/*
 * Pins down the rules of the task lists: grouping, stored orders, due dates across time zones,
 * date labels, splitting of long texts, and the choice of a project or an emoji. Most expectations
 * compare ids in order, so they check sorting as well as membership. Times are built in the local
 * zone around a fixed `now`, which is handed to the functions under test.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { chooseProjectEmoji } from '../icons/choose-project-emoji';
import { projectRecord, taskRecord } from '../tasks.fixture';
import { matchProjectForText } from './match-project';
import { buildOrderedProjectSections } from './project-sections';
import { sectionTasks, selectTodayTasks } from './section-tasks';
import { formatDueDayLabel, formatStagedTime } from './task-dates';
import { splitTaskText } from './task-text';
import { bucketDueDate, buildTodoBuckets } from './todo-buckets';

/** Local times in March 2027, in which the 3rd is a Wednesday. */
const at = (day: number, hours = 12, minutes = 0) => new Date(2027, 2, day, hours, minutes).getTime();
/**
 * Days below 1 roll back into earlier months: -4 is February 24th. Without an hour it is noon.
 */
const due = (day: number, hours?: number) => ({ scheduledAt: new Date(at(day, hours)).toISOString() });
const now = at(3);
const ids = (items: readonly { id: string }[]) => items.map(({ id }) => id);

// Tasks are listed out of due order, so that the sorting within each group shows.
test('every task has one group, and the Today page leaves out what is due later', () => {
  const tasks = [
    taskRecord('undated'),
    taskRecord('long overdue', due(-60, 23)),
    taskRecord('overdue', due(-4, 0)),
    taskRecord('tonight', due(3, 23)),
    taskRecord('morning', due(3, 0)),
    taskRecord('tomorrow', due(4, 0)),
    taskRecord('running', { status: 'in_progress', ...due(3) }),
    taskRecord('running-early', { status: 'in_progress', ...due(9) }),
    taskRecord('paused', { status: 'in_progress' }),
    taskRecord('suggested', { status: 'suggested', ...due(3) }),
    taskRecord('dismissed', { status: 'canceled', ...due(3) }),
  ];
  // The follow-up puts "paused" into waiting, although its status is in_progress.
  const followUp = { id: 'f', taskId: 'paused', runAt: due(5).scheduledAt, status: 'scheduled' };
  const sectioning = {
    now,
    continuations: [{ ...followUp, instruction: '', agentMessage: null, failureMessage: null }],
  };
  // The entries come in the order in which sectionTasks writes its groups. "suggested" is expected
  // in none of them.
  expect(
    Object.entries(sectionTasks(tasks, sectioning)).map(([group, items]) => [group, ...ids(items)]),
  ).toEqual([
    ['today', 'long overdue', 'overdue', 'morning', 'tonight'],
    ['inProgress', 'running', 'running-early'],
    ['tasks', 'undated'],
    ['waiting', 'paused'],
    ['later', 'tomorrow'],
    ['completed', 'dismissed'],
  ]);
  // "running-early" is under way but due on the 9th, so it drops out here. "paused" has no due
  // date and stays.
  expect(ids(selectTodayTasks(tasks, sectioning))).toEqual([
    'long overdue',
    'overdue',
    'morning',
    'tonight',
    'running',
    'paused',
  ]);
});

test('stored orders arrange sections and tasks, and what they do not name still shows', () => {
  const projects = [
    projectRecord('a'),
    projectRecord('b'),
    projectRecord('empty', true),
    projectRecord('old', true),
  ];
  // "orphan" names a project that is not in the list and must turn up under "Tasks".
  const tasks = [
    ...['1', '2', 'new'].map((id) => taskRecord(id, { projectId: 'a' })),
    taskRecord('orphan', { projectId: 'gone' }),
    taskRecord('done', { projectId: 'old', status: 'done' }),
  ];
  // The first id matches no section. "b" is named and so comes before "a", which is not.
  const orders = {
    sectionOrder: ['project:gone', 'project:b'],
    // One id has no task and "2" appears twice; the section must still read new, 2, 1.
    getTaskOrder: () => ['2', 'deleted', '1', '2'],
  };
  const { active, archived } = buildOrderedProjectSections(tasks, projects, orders, {
    now,
    continuations: [],
  });
  expect(active.map(({ label, items }) => [label, ...ids(items)])).toEqual([
    ['Tasks', 'orphan'],
    ['b'],
    ['a', 'new', '2', '1'],
  ]);
  // A completed task alone keeps "old" in the list, while "empty" has none and disappears.
  expect(ids(archived)).toEqual(['project:old']);
});

test('a task added to a bucket shows in that bucket', () => {
  // An empty list still yields every bucket, so this makes one task for each, with the bucket's
  // name as its id.
  const tasks = buildTodoBuckets([], now).map(({ bucket }) =>
    taskRecord(bucket, { scheduledAt: bucketDueDate(bucket, now) ?? null }),
  );
  // Exact equality also shows that no task strays into another bucket.
  for (const { bucket, items } of buildTodoBuckets(tasks, now)) expect(ids(items)).toEqual([bucket]);
});

// Due dates are made in the morning in the first zone, then sorted in the evening of the same
// calendar day in the second.
test.each([
  ['Europe/London', 'Europe/Paris'],
  ['Europe/London', 'America/New_York'],
  ['America/New_York', 'Asia/Tokyo'],
  ['Pacific/Auckland', 'Pacific/Honolulu'],
])('what is due on a day in %s stays due on it in %s', (home, timeZone) => {
  // Registered before the zone changes, so it is restored even when an expectation fails.
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv('TZ', home);
  const morning = new Date(2027, 1, 3, 8).getTime();
  const tasks = buildTodoBuckets([], morning).map(({ bucket }) =>
    taskRecord(bucket, { scheduledAt: bucketDueDate(bucket, morning) ?? null }),
  );
  vi.stubEnv('TZ', timeZone);
  // Built after the switch, so that 18:00 is local to the second zone.
  const evening = new Date(2027, 1, 3, 18).getTime();
  for (const { bucket, items } of buildTodoBuckets(tasks, evening)) expect(ids(items)).toEqual([bucket]);
});

test('times read as days', () => {
  // 11 takes "th" although it ends in 1, while 22 and 23 follow their last digit.
  expect([3, 1, 11, 22, 23].map((day) => formatDueDayLabel(at(day), now))).toEqual([
    'Today',
    'Mar 1st',
    'Mar 11th',
    'Mar 22nd',
    'Mar 23rd',
  ]);
  // `\s` also accepts the narrow no-break space that some versions of the locale data put before
  // PM.
  expect(formatStagedTime(at(4, 17), now)).toMatch(/^Tomorrow 5:00\sPM$/);
  expect(formatStagedTime(new Date(2026, 11, 31).getTime(), now)).toBe('Dec 31, 2026');
  // These dates are ends of days, so no clock time is shown. This week's lies six days ahead: 3 +
  // 6 = 9.
  const days = (['today', 'thisWeek'] as const).map((bucket) => Date.parse(`${bucketDueDate(bucket, now)}`));
  expect(days.map((day) => formatStagedTime(day, now))).toEqual(['Today', 'Mar 9']);
});

test('a long text keeps its whole self as the description', () => {
  expect(splitTaskText('  ')).toBeUndefined();
  // Trimmed to exactly 160 characters the text fits the title, so there is no description.
  expect(splitTaskText(` ${'x'.repeat(160)} `)).toEqual({ title: 'x'.repeat(160) });
  expect(splitTaskText('Call Bo', '555 0147')).toEqual({ title: 'Call Bo', description: '555 0147' });
  // Past its own limit the description is cut too, from 15,000 to 12,000 characters.
  expect(splitTaskText('x'.repeat(15_000))).toEqual({
    title: 'x'.repeat(160),
    description: 'x'.repeat(12_000),
  });
});

// "launch" belongs to two projects and decides nothing, yet "alpha" alone is enough. "Apollo or
// Gemini" names two projects in full, each scoring 1001, and the tie picks none.
test.each([
  ['Fix header on the website redesign', 'Website Redesign'],
  ['Website copy', 'Website Redesign'],
  ['q3 numbers for board', 'Q3 Planning'],
  ['alpha numbers', 'Alpha Launch'],
  ['Send Acme the contract', undefined],
  ['launch', undefined],
  ['Apollo or Gemini', undefined],
  ['an ai policy', undefined],
  ['Taxes', undefined],
  ['Order a calendar for 2028', undefined],
  ['تسليم رواية 2028', 'رواية 2028'],
])('"%s" goes to the project %s', (text, name) => {
  // Two names share 2028, so the number alone picks neither; the full Arabic phrase does pick its
  // project.
  const names = [
    'Website Redesign',
    'Q3 Planning',
    'Acme Onboarding',
    'Alpha Launch',
    'Beta Launch',
    'Apollo',
    'Gemini',
    'AI',
    'رواية 2028',
    'Trip 2028',
  ];
  // "Taxes" is archived, so even its exact name must find nothing.
  const projects = [...names.map((one) => projectRecord(one)), projectRecord('Taxes', true)];
  expect(matchProjectForText(text, projects)?.name).toBe(name);
});

// "bug" inside a longer word is expected not to count, and emojis already in use are passed over,
// down to the pin when none is left.
test.each([
  ['Bugs', [], '🐛'],
  ['Debugging my_bug', [], '📌'],
  ['Design doc review', ['📐'], '🎨'],
  ['Hiring plan', ['🗺️', '👥'], '📌'],
])('the project "%s" beside %j gets %s', (title, inUse, emoji) => {
  expect(chooseProjectEmoji(title, new Set(inUse))).toBe(emoji);
});
