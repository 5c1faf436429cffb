/*
 * Tests the retry, deadline and concurrency helpers on a fake clock that starts at 0, so that
 * waits cost no real time and start times compare exactly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLimit } from './limit';
import { withDeadline } from './with-deadline';
import { withRetry } from './with-retry';

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

test('retries with the given waits and throws the last failure', async () => {
  const times: number[] = [];
  // `push` returns the new length, which numbers the attempts across both calls: the second call's
  // single attempt is the fourth.
  const fail = () => Promise.reject(new Error(`attempt ${times.push(Date.now())}`));
  // The expectation is attached before the clock runs, or the rejection would go unhandled
  // meanwhile.
  const outcome = expect(withRetry(fail, { delay: (attempt) => 250 * attempt })).rejects.toThrow('attempt 3');
  await vi.runAllTimersAsync();
  await outcome;
  expect(times).toEqual([0, 250, 750]);
  await expect(withRetry(fail, { shouldRetry: () => false })).rejects.toThrow('attempt 4');
});

test('a deadline gives up on a hung operation and leaves no timer behind a finished one', async () => {
  const hung = withDeadline(new Promise(() => undefined), 10);
  await expect(withDeadline(Promise.reject(new Error('no')), 1000)).rejects.toThrow('no');
  await vi.advanceTimersByTimeAsync(10);
  expect(await hung).toBeUndefined();
  // The 10 ms timer has fired, and the rejection cancelled the one of 1000 ms.
  expect(vi.getTimerCount()).toBe(0);
});

test('a limit starts the next piece of work when one has ended, whether well or not', async () => {
  const limit = createLimit(2);
  const started: number[] = [];
  const work = [1, 2, 3, 4].map((id) =>
    limit(async () => {
      started.push(id);
      await new Promise((resolve) => setTimeout(resolve, id * 10));
      if (id === 1) throw new Error('no');
      return id;
    }),
  );
  const outcomes = Promise.allSettled(work);
  await vi.advanceTimersByTimeAsync(5);
  expect(started).toEqual([1, 2]);
  // At 15 ms, work 1 has failed at 10 and given its place to 3, while 2 runs until 20.
  await vi.advanceTimersByTimeAsync(10);
  expect(started).toEqual([1, 2, 3]);
  await vi.runAllTimersAsync();
  expect((await outcomes).map(({ status }) => status)).toEqual([
    'rejected',
    'fulfilled',
    'fulfilled',
    'fulfilled',
  ]);
});
