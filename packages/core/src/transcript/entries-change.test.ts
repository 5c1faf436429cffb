/*
 * Checks that a change computed between two transcripts carries only visibly different rows, and
 * that applying it to the old one rebuilds the new.
 */
import { expect, test } from 'vitest';
import { applyEntriesChange, canApplyEntriesChange, describeEntriesChange } from './entries-change';
import type { SessionEntry } from './session-entry';

const row = (uuid: string, text: string, extra = {}): SessionEntry => ({
  type: 'user',
  uuid,
  session_id: 's',
  parent_tool_use_id: null,
  message: { role: 'user', content: [{ type: 'text', text }] },
  ...extra,
});

test('only rows that look different travel, and the receiver ends up with the new transcript', () => {
  const before = [
    row('a', 'A'),
    row('b', 'B'),
    row('gone', 'x'),
    row('c', 'C'),
    row('d', 'D'),
    row('d', 'E'),
  ];
  const after = [
    row('a', 'A', { timestamp: 'now' }),
    row('b', 'B, longer'),
    row('new', 'N'),
    row('c', 'C'),
    row('d', 'D'),
    row('d', 'E'),
  ];
  const change = describeEntriesChange(before, after);
  // The repeated uuid "d" matches by position first, so rows 3 to 5 join into one range; a lookup
  // by uuid alone would find index 5 for both.
  expect(change.parts).toEqual([[0, 1], after[1], after[2], [3, 6]]);
  // Row "a" stays the old object, without the new timestamp.
  expect(applyEntriesChange(before, change)).toEqual([before[0], ...after.slice(1)]);
  expect([before, []].map((entries) => canApplyEntriesChange(entries, change))).toEqual([true, false]);
});
