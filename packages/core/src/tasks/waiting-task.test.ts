/*
 * Runs `isTaskWaiting` over a table of situations, laid over a quiet base: an unfinished task
 * without a draft or failed follow-ups. A row names only what differs from that, and its first
 * column completes the test's title. Rows in which two signs disagree settle which one wins.
 */
import { expect, test } from 'vitest';
import { isTaskWaiting, type TaskChat } from './waiting-task';

/**
 * Belongs to the task "rent", so it must not count for the default task "a".
 */
const failedFollowUps = [
  {
    id: 'f',
    taskId: 'rent',
    instruction: 'Pay',
    agentMessage: null,
    runAt: '2027-01-04T09:00:00Z',
    status: 'failed',
    failureMessage: null,
  },
];
const idle: TaskChat = { sessionState: 'idle', isWaitingForUser: false, lastMessageRole: 'assistant' };

test.each<[string, Partial<Parameters<typeof isTaskWaiting>[0]>, boolean]>([
  ['is at rest', { chat: idle }, false],
  [
    'holds a draft, also once it is finished',
    { hasOpenDraft: true, task: { id: 'a', status: 'done' } },
    true,
  ],
  ['has a question', { chat: { ...idle, sessionState: 'running', isWaitingForUser: true } }, true],
  [
    'has a question, but is finished',
    { chat: { ...idle, isWaitingForUser: true }, task: { id: 'a', status: 'canceled' } },
    false,
  ],
  ['has failed', { chat: { ...idle, lastMessageRole: 'error' } }, true],
  [
    'works again after a failure',
    { chat: { ...idle, lastMessageRole: 'error', sessionState: 'running' } },
    false,
  ],
  [
    'has a follow-up that did not run',
    { chat: idle, task: { id: 'rent', status: 'todo' }, failedFollowUps },
    true,
  ],
  ['is at rest while another has one', { chat: idle, failedFollowUps }, false],
])('a task that %s', (_, situation, isWaiting) => {
  const task = { id: 'a', status: 'in_progress' } as const;
  // The situation is spread last and replaces whole fields, so a row's `task` needs both id and
  // status.
  expect(isTaskWaiting({ task, hasOpenDraft: false, failedFollowUps: [], ...situation })).toBe(isWaiting);
});
