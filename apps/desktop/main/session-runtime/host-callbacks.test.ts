/*
 * Checks through a recording host how a session keeps its open questions.
 */
import { expect, test } from 'vitest';
import { newSession, recordHost } from './runtime.fixture';

test('a repeated question replaces the open one in place, and each is pushed', () => {
  const session = newSession();
  const { host, pushed } = recordHost(session);
  const ask = (requestId: string, threadId: string) =>
    host.callbacks.onUserInputRequest({ requestId, threadId, itemId: 'i', turnId: 't', questions: [] });
  // The third call reuses the first id from another thread. It must take over the first place, not
  // move behind `b`.
  ask('a', 'first');
  ask('b', 'first');
  ask('a', 'second');

  expect(session.pendingUserActionRequests).toMatchObject([
    { requestId: 'a', request: { threadId: 'second', sessionId: session.id } },
    { requestId: 'b' },
  ]);
  expect(pushed).toHaveLength(3);
});
