/*
 * Runs the janitor against a session store held in memory, with the real planner, to pin down what
 * a sweep spares and how often sweeps run.
 */
import type { SessionListItem } from '@ostral/core/sessions/session-list-item';
import { expect, test, vi } from 'vitest';
import { SessionJanitor } from './session-janitor';

/**
 * The id repeats the creation time, so a higher number means a newer run.
 */
const heartbeat = (createdAt: number): SessionListItem => ({
  id: `s${createdAt}`,
  createdAt,
  hidden: true,
  label: 'heartbeat',
  workspaceId: 'w',
  workspaceName: 'Work',
  entries: [],
  pendingUserActionRequests: [],
  runtime: { sessionState: 'idle', streaming: null, pendingInputs: [], backgroundTasks: [] },
});

test('spares what the user has used or opened, and outlives a failing provider and a failing deletion', async () => {
  const sessions = new Map([0, 1, 2, 3, 4, 5, 6].map((time) => [`s${time}`, heartbeat(time)]));
  const used = new Set(['s1', 's6']);
  const janitor = new SessionJanitor(
    {
      getSessions: () => [...sessions.values()],
      findUsedRuns: async (ids) => ids.filter((id) => used.has(id)),
      async deleteSession(id: string) {
        if (id === 's3') throw new Error('busy');
        sessions.delete(id);
        // Deletions go from newest to oldest, so s2 becomes used after s4 has gone and before its
        // own turn comes. This exercises the second look at use, just before each deletion.
        used.add('s2');
      },
    },
    () => [null, 's0'],
  );
  janitor.registerRuleProvider('automations', () => Promise.reject(new Error('unreadable')));
  janitor.registerRuleProvider('heartbeat', () => [
    { source: 'heartbeat', label: 'heartbeat', keepLatest: 1 },
  ]);
  await janitor.kick();
  // s0 is open, s1 and s6 are used, and of the remaining s2 to s5 the rule keeps s5. Of the other
  // three, s3 fails and s2 has become used, so s4 alone goes.
  expect([...sessions.keys()]).toEqual(['s0', 's1', 's2', 's3', 's5', 's6']);
});

test('kicks during a sweep cause one more sweep, and the backstop runs until it is stopped', async () => {
  vi.useFakeTimers();
  const janitor = new SessionJanitor(
    { getSessions: () => [], findUsedRuns: async () => [], deleteSession: async () => {} },
    () => [],
    1000,
  );
  const provider = vi.fn(async () => []);
  janitor.registerRuleProvider('heartbeat', provider);
  janitor.start();
  await Promise.all(Array.from({ length: 5 }, () => janitor.kick()));
  // start() has begun the first sweep, and the five kicks share a second one.
  expect(provider).toHaveBeenCalledTimes(2);

  await vi.advanceTimersByTimeAsync(1000);
  janitor.stop();
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(provider).toHaveBeenCalledTimes(3);
});
