/*
 * Runs sample tool outputs through the receipt parser and checks the id it extracts, then checks
 * that a passing mention gives null.
 */
import { expect, test } from 'vitest';
import { parseBackgroundTaskReceiptText } from './background-task-receipt';

// The text with both a shell_id and an agentId yields the agent's, because that pattern is tried
// first.
test.each([
  ['Command running in background with ID: bash_7.', { id: 'bash_7', source: 'command_background_id' }],
  ['Command was manually backgrounded by user with ID: b1. Output is being written to: /x', { id: 'b1' }],
  [
    'Command did not complete within its 120s timeout and was moved to the background (ID: b3).',
    { id: 'b3' },
  ],
  [
    'Async agent launched successfully. (Internal.)\nagentId: a4 (internal ID)',
    { id: 'a4', source: 'agent_id' },
  ],
  ['shell_id: s1\n  agentId: a-1 \r\nmore', { id: 'a-1', source: 'agent_id' }],
  ['Monitor started (task b5, expires in 1m). You will be notified.', { id: 'b5' }],
  ['x {"backgroundTaskId": "b2"} y', { id: 'b2', source: 'background_task_id' }],
])('recognises %j', (text, receipt) => {
  // Rows without a source check the id alone.
  expect(parseBackgroundTaskReceiptText(text)).toMatchObject(receipt);
});

test('ignores an id that is only mentioned', () => {
  expect(parseBackgroundTaskReceiptText('see agentId: a1')).toBeNull();
  // Words after the id defeat the whole-line pattern, and no launch sentence precedes it.
  expect(parseBackgroundTaskReceiptText('Found it.\nagentId: a1 (use SendMessage to continue)')).toBeNull();
});
