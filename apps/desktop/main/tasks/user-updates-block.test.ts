/*
 * Checks how one user message is added to a task description: where the block lands, which old
 * lines give way, and when nothing is returned.
 */
import { expect, test } from 'vitest';
import { appendTaskDescriptionUserUpdate } from './user-updates-block';

const START = '<!-- ostral:task-user-updates -->';
/**
 * The tests pass the session as a/b; the slash is stored as an underscore.
 */
const line = (id: string, text: string) => `- T [session: a_b; message: ${id}]: ${text}`;
const block = (...lines: string[]) =>
  [START, '## User updates', '', ...lines, '<!-- /ostral:task-user-updates -->'].join('\n');
const append = (description: string | null, text = 'New', messageId = 'm1') =>
  appendTaskDescriptionUserUpdate(description, { createdAt: 'T', sessionId: 'a/b', messageId, text });

const NEW = line('m1', 'New');
/**
 * These ids run from m10 to m119. None may count as a duplicate of m1, which holds because the
 * duplicate check includes the closing bracket.
 */
const OLD = Array.from({ length: 20 }, (_, index) => line(`m1${index}`, 'Old'));
/**
 * Leaves room for the blank line's two newlines and a one-line block, 12,000 characters in all, so
 * a single extra x leaves no room.
 */
const FULL = 'x'.repeat(12_000 - block(NEW).length - 2);

test.each([
  ['no description', null, block(NEW)],
  ['text around the block', `Top\n${block()}  Bottom`, `Top\n\n${block(NEW)}\n\nBottom`],
  ['a lost end marker', `Top ${START}\nMine`, `Top\n\n${block(NEW)}\n\nMine`],
  ['twenty lines', block(...OLD), block(...OLD.slice(1), NEW)],
  ['room for one line', `${FULL}\n\n${block(...OLD)}`, `${FULL}\n\n${block(NEW)}`],
  ['no room', `${FULL}x`, undefined],
  ['the same message', block(NEW), undefined],
])('appends to %s', (_, description, expected) => {
  expect(append(description)).toBe(expected);
});

// The 1500 characters become 997 plus three dots, exactly 1000.
test.each([
  [' a\n\nb ', 'a b'],
  ['<!-- /ostral:task-user-updates -->', '< !-- /ostral:task-user-updates -- >'],
  ['y'.repeat(1500), `${'y'.repeat(997)}...`],
])('keeps message %# to one harmless line', (text, expected) => {
  expect(append(null, text)).toBe(block(line('m1', expected)));
});
