/*
 * Checks the rules that decide which sessions have a row, how they are filtered and grouped, where
 * archiving leads and how a selection changes. Nothing is rendered: plain functions get small
 * hand-made sessions. Results are mostly compared as strings of one-letter ids, so a single
 * expected value covers both membership and order.
 */
import { describe, expect, test } from 'vitest';
import { placeholderSession } from '../edit-popover/placeholder-session';
import { type SessionListMeta, toSessionListMeta } from '../stores/session/session-list-meta';
import { groupSessionsByLabel, resolveArchiveFollowUp } from '../stores/session/session-order';
import { listedSessions } from './listed-sessions';
import { rangeFromAnchor, selectionOf, withAdded, withoutIds, withoutItem } from './multi-selection';
import { matchesSessionFilter, type SessionFilter } from './session-filter';

/**
 * `fields` comes last and overrides the defaults. A session given no time has `lastMessageAt` 0
 * and so sorts behind those with one.
 */
function session(id: string, fields: Partial<SessionListMeta> = {}): SessionListMeta {
  return {
    ...toSessionListMeta(placeholderSession({ id: 'w', name: 'Work' })),
    id,
    lastMessageAt: 0,
    ...fields,
  };
}

/**
 * The default covers a grouping that came back null, which then reads as an empty string.
 */
const idsOf = (sessions: SessionListMeta[] = []) => sessions.map(({ id }) => id).join('');

/**
 * "d" is both archived and unread, which shows that the unread filter leaves out the archive. The
 * label of "c" is not among those the grouping test knows.
 */
const SESSIONS = [
  session('a', { label: 'two', hasUnread: true }),
  session('b', { label: 'one', isFlagged: true }),
  session('c', { label: 'deleted' }),
  session('d', { isArchived: true, hasUnread: true }),
];

test.each<[SessionFilter, string]>([
  [{ kind: 'all' }, 'abcd'],
  [{ kind: 'allSessions' }, 'abc'],
  [{ kind: 'unread' }, 'a'],
  [{ kind: 'flagged' }, 'b'],
  [{ kind: 'archived' }, 'd'],
  [{ kind: 'label', labelId: '__all__' }, 'abc'],
  [{ kind: 'label', labelId: 'one' }, 'b'],
])('%j passes %s', (filter, ids) => {
  expect(idsOf(SESSIONS.filter((meta) => matchesSessionFilter(meta, filter)))).toBe(ids);
});

test('groups follow the order of the labels, after the sessions without a known label', () => {
  const labels = ['one', 'unused', 'two'].map((id) => ({ id, name: id, icon: 'tag' }));
  const groups = groupSessionsByLabel(SESSIONS, labels, 'label');
  // "c" has an unknown label and "d" has none, so they come first. Then follow "b" under "one" and
  // "a" under "two".
  expect(idsOf(groups?.visualItems)).toBe('cdba');
  // The label "unused" has no sessions and gets no group.
  expect(groups?.orderedGroups).toHaveLength(2);
  // No session has a known label, so there is nothing to group and the answer is null.
  expect(groupSessionsByLabel([session('a')], labels, 'label')).toBeNull();
});

test('background sessions have no row, and the runs of an automation share one', () => {
  const triggeredBy = { automationId: 'daily' };
  const rows = (hasTasks: boolean) =>
    listedSessions(
      [
        session('a', { lastMessageAt: 1 }),
        session('b', { hidden: true }),
        session('t', { hidden: true, isTaskChat: true }),
        session('c', { label: 'heartbeat', hidden: true }),
        session('d', { workspaceId: 'other' }),
        session('e', { triggeredBy, lastMessageAt: 2, hasUnread: true }),
        session('f', { triggeredBy, lastMessageAt: 3, hidden: true, sessionState: 'processing' }),
        session('g', { triggeredBy, lastMessageAt: 4, isArchived: true }),
      ],
      'w',
      { hasTasks },
    );
  // "e" stands for the automation: "f" is later but hidden and still running, and "g" is archived.
  // "b" and "c" are hidden, and "d" belongs to another workspace.
  expect(rows(true)).toMatchObject([{ id: 'e', hasUnread: true }, { id: 'a' }]);
  // Without their own screens, the chats of tasks are listed.
  expect(idsOf(rows(false))).toBe('eat');
});

test.each([
  ['waiting for an answer', { isWaitingForUser: true }],
  ['unread', { hasUnread: true, preview: 'Anna waits until noon.' }],
  ['read', { preview: 'Anna waits until noon.' }],
])('the row of an automation leads to what the user has to see, while that is %s', (_state, told) => {
  const triggeredBy = { automationId: 'mail' };
  const runs = [
    session('a', { triggeredBy, lastMessageAt: 1, preview: 'Bo says hello.' }),
    session('b', { triggeredBy, lastMessageAt: 2, ...told }),
    session('c', {
      triggeredBy,
      lastMessageAt: 3,
      preview: 'Nothing new.',
      hasUnread: 'isWaitingForUser' in told,
    }),
  ];
  // "b" wins over the later "c" in all three cases. In the first one "c" is unread, so waiting for
  // the user outranks unread; in the last one "b" has merely been read, but "c" has nothing new to
  // tell.
  expect(idsOf(listedSessions(runs, 'w', { hasTasks: true }))).toBe('b');
});

test('the row of an automation leads to unread news, the open run or the latest, in one place, and is unread while any run is', () => {
  const triggeredBy = { automationId: 'mail' };
  const runs = [
    session('a', { triggeredBy, lastMessageAt: 1, preview: 'Bo says hello.', hasUnread: true }),
    session('b', { triggeredBy, lastMessageAt: 3, preview: 'Anna waits until noon.' }),
    session('c', { lastMessageAt: 2 }),
  ];
  const rows = (openId?: string) => listedSessions(runs, 'w', { hasTasks: true, openId });
  // The row leads to the open run "a" but keeps the place of the latest one: "a" has time 1 and
  // still stands before "c" with time 2.
  expect(rows('a')).toMatchObject([{ id: 'a', hasUnread: true }, { id: 'c' }]);
  // Nothing is open, so the latest run "b" is shown. It has been read itself; the unread mark
  // comes from "a".
  expect(rows()).toMatchObject([{ id: 'b', hasUnread: true }, { id: 'c' }]);
  runs[1] = { ...runs[1]!, hasUnread: true };
  // Once the latest run is unread, it takes the row even from the open one.
  expect(rows('a')).toMatchObject([{ id: 'b' }, { id: 'c' }]);
  // A draft of the earlier run has been sent since.
  runs.push(session('d', { triggeredBy, createdAt: 1, lastMessageAt: 2.5, preview: 'Cy is ill.' }));
  // "d" takes the row although the last message of "b" is later, 3 against 2.5. It is the only run
  // here that is given a creation time.
  expect(rows()).toMatchObject([{ id: 'd' }, { id: 'c' }]);
});

test('an archived automation comes back with the next run that has something to tell', () => {
  const triggeredBy = { automationId: 'mail' };
  const runs = [
    session('a', { triggeredBy, lastMessageAt: 1, preview: 'Bo says hello.', isArchived: true }),
    session('b', { triggeredBy, lastMessageAt: 2, preview: 'Nothing new.' }),
  ];
  const listed = (kind: 'allSessions' | 'archived') =>
    idsOf(listedSessions(runs, 'w', { hasTasks: true }).filter((row) => matchesSessionFilter(row, { kind })));
  // "b" has nothing new, so the row stays with "a" in the archive.
  expect([listed('allSessions'), listed('archived')]).toEqual(['', 'a']);
  const latest = session('c', { triggeredBy, lastMessageAt: 3, preview: 'Anna waits until noon.' });
  runs.push({ ...latest, preview: 'Look at the mail', sessionState: 'processing' });
  // A run that is still processing does not bring the row back.
  expect([listed('allSessions'), listed('archived')]).toEqual(['', 'a']);
  runs[2] = latest;
  // The same run, now finished and with news, moves the row out of the archive.
  expect([listed('allSessions'), listed('archived')]).toEqual(['c', '']);
});

// Archiving the open session leads to the next one, or to the previous one at the end of the list.
// With no other left it leads to the index, and archiving a session that is not open changes
// nothing on screen.
test.each([
  ['a', 'a', 'abc', { sessionId: 'b' }],
  ['c', 'c', 'abc', { sessionId: 'b' }],
  ['a', 'a', 'a', { kind: 'index' }],
  ['a', 'b', 'abc', { kind: 'stay' }],
])('archiving %s while %s is open in %s leads to %j', (archived, routed, visible, followUp) => {
  expect(resolveArchiveFollowUp(archived, routed, [...visible], false)).toMatchObject(followUp);
});

describe('multi-selection', () => {
  // A range holds at most four rows. From "B" at index 1 to row 5, the end is cut to 1 + 3 = 4,
  // which gives "BCDE". An anchor that is no longer listed counts as the first row.
  test.each([
    ['B', 5, 'BCDE', 'E', true],
    ['F', 0, 'CDEF', 'C', true],
    ['C', 1, 'BC', 'B', false],
    ['gone', 1, 'AB', 'B', false],
  ])('a range from %s to row %i is %s with %s active', (anchor, index, ids, selected, wasCut) => {
    expect(rangeFromAnchor(selectionOf([anchor]), index, [...'ABCDEF'])).toMatchObject({
      selection: { paneOrder: [...ids], selected },
      wasCut,
    });
  });

  test('adding and removing keep one session active', () => {
    const three = withAdded(selectionOf(['A', 'C']), 'B', 4);
    // "A" was active, so "B" goes in right behind it, before "C".
    expect(three).toMatchObject({ paneOrder: ['A', 'B', 'C'], selected: 'B' });
    // Removing one item passes the active role to the one that moves into its place.
    expect(withoutItem(three, 'B').selected).toBe('C');
    // Removing by a list of ids falls back to the first that remains, unlike the line before.
    expect(withoutIds(three, ['B']).selected).toBe('A');
    expect(withoutIds(three, ['A', 'B', 'C']).selected).toBeNull();
    // The last selected item can't be taken out this way, while `withoutIds` can empty the
    // selection.
    expect(withoutItem(selectionOf(['A']), 'A').selected).toBe('A');
  });
});
