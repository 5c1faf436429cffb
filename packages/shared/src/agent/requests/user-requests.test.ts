/*
 * Drives the three kinds of waiting through stubbed host and watchdog callbacks, and checks the
 * ids given to questions. The tests look at what each caller gets back, and at whether the
 * watchdog is resumed afterwards.
 */
import type { PermissionRequest } from '@ostral/core/agent/permission-request';
import { expect, test, vi } from 'vitest';
import { buildUserInputRequestFromAskTool } from './ask-user-question';
import { UserRequests } from './user-requests';

/**
 * Its controller is not kept, so this signal never aborts and the cancellations below come from
 * `cancelAll` alone.
 */
const { signal } = new AbortController();

function setUp(onPermissionRequest?: (request: PermissionRequest) => void) {
  const resumeWatchdog = vi.fn();
  return {
    resumeWatchdog,
    requests: new UserRequests({ host: { onPermissionRequest }, pauseWatchdog: vi.fn(), resumeWatchdog }),
  };
}

test('a permission request is answered once, or cancelled', async () => {
  const asked: PermissionRequest[] = [];
  const { requests, resumeWatchdog } = setUp((request) => asked.push(request));
  // Each call runs synchronously until its wait is registered and the host is told, so `asked`
  // holds all three requests before the next statement.
  const results = Promise.all(
    [1, 2, 3].map(() => requests.requestPermission('s', 'Grep', { path: '/etc' }, signal)),
  );
  const [allowed = '', refused = '', cancelled = ''] = asked.map(({ requestId }) => requestId);
  expect(asked[0]).toMatchObject({ type: 'file_read', description: 'Search files in /etc' });

  // However long the user is away, the turn does not time out.
  expect(requests.isWaitingForUserInput()).toBe(true);
  requests.respondToPermissionRequest({ requestId: allowed, decision: 'allow' });
  requests.respondToPermissionRequest({ requestId: refused, decision: 'deny', reason: 'Not now' });
  requests.cancelAll();
  // Cancelling removed the entry, so a late answer finds nothing to settle and cannot turn the
  // refusal into an approval.
  expect(requests.respondToPermissionRequest({ requestId: cancelled, decision: 'allow' })).toBe(false);
  expect(await results).toEqual([
    { behavior: 'allow', updatedInput: { path: '/etc' } },
    { behavior: 'deny', message: 'Not now' },
    { behavior: 'deny', message: expect.stringContaining('cancelled') },
  ]);
  expect(requests.isWaitingForUserInput()).toBe(false);
  // Once each for the allowed and the refused request; the cancelled one does not resume it.
  expect(resumeWatchdog).toHaveBeenCalledTimes(2);
});

test('a missing or broken dialog denies instead of hanging', async () => {
  const broken = () => {
    throw new Error('no window');
  };
  const ask = ({ requests }: ReturnType<typeof setUp>) =>
    requests.requestPermission('s', 'Bash', { command: 'ls' }, signal);
  // Without a callback the call is denied before any wait starts. With a throwing one, the error
  // leaves the wait and comes back as a denial.
  expect(await ask(setUp())).toMatchObject({ message: expect.stringContaining('Ostral blocked Bash (ls):') });
  expect(await ask(setUp(broken))).toMatchObject({ message: 'Permission UI failed: no window' });
});

test('a stop interrupts a browser wait and leaves the watchdog off', async () => {
  const { requests, resumeWatchdog } = setUp();
  // This wait never settles and ignores its signal, so only the race against the interruption can
  // end it.
  const wait = requests.handleBrowserWaitForUser(() => new Promise(() => undefined), signal);
  expect(requests.isWaitingForUserInput()).toBe(true);
  requests.cancelAll();
  await expect(wait).rejects.toThrow('interrupted');
  expect(resumeWatchdog).not.toHaveBeenCalled();
});

test('questions get unique ids, and dropped ones still count', () => {
  const questions = [
    { question: ' ' },
    { question: 'A' },
    { question: 'B', id: 'x' },
    { question: 'C', id: 'x' },
  ];
  // The blank question is dropped at index 0, so "A" at index 1 becomes `question_2`; the second
  // `x` gets the suffix 2.
  expect(buildUserInputRequestFromAskTool('t', 'u', { questions })?.questions.map(({ id }) => id)).toEqual([
    'question_2',
    'x',
    'x_2',
  ]);
});
