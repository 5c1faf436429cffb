/*
 * Runs the minute scheduler and the readiness check on a fake clock, where minutes pass at once.
 * Both are driven only through their public calls. The readiness test is one sequence: the module
 * keeps its state between calls, so the order of its checks matters.
 */
import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getBackgroundExecutionReadiness, installSystemWakeTracking } from './background-readiness';
import { SchedulerService } from './scheduler-service';

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 0, 5, 10, 15, 42, 300) }));
afterEach(() => void vi.useRealTimers());

test('ticks on the minute, skips one while busy, outlives a failure and stops', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const ticks: string[] = [];
  const scheduler = new SchedulerService(async ({ dayName, localTime }) => {
    ticks.push(`${dayName} ${localTime}`);
    if (ticks.length === 1) await new Promise((resolve) => setTimeout(resolve, 70_000));
    if (ticks.length === 2) throw new Error('broken');
  });
  scheduler.start();
  scheduler.start();
  // From 10:15:42.300 the next full minute is 17,700 ms away, so a millisecond earlier nothing has
  // run.
  await vi.advanceTimersByTimeAsync(17_699);
  expect(ticks).toEqual([]);
  await vi.advanceTimersByTimeAsync(180_001);
  scheduler.stop();
  await vi.advanceTimersByTimeAsync(180_000);
  // The first call lasts until 10:17:10, so 10:17 is skipped, and the throw at 10:18 does not hold
  // back 10:19.
  expect(ticks).toEqual(['Mon 10:16', 'Mon 10:18', 'Mon 10:19']);
});

test('unattended work waits two minutes after a gap or a wake', () => {
  const power = new EventEmitter();
  installSystemWakeTracking(power);
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return getBackgroundExecutionReadiness();
  };
  expect(after(0)).toEqual({ ok: true });
  expect(after(91_000)).toEqual({
    ok: false,
    reason: 'event_loop_gap',
    retryAfterMs: 120_000,
    awakeForMs: 0,
  });
  // Steps stay under 90 seconds here, as a longer one would itself count as a new gap.
  expect(after(60_000)).toMatchObject({ ok: false, retryAfterMs: 60_000 });
  expect(after(60_000).ok).toBe(true);

  power.emit('suspend');
  expect(after(0)).toMatchObject({ reason: 'suspended', retryAfterMs: 120_000 });
  vi.advanceTimersByTime(600_000);
  power.emit('resume');
  // This check finds a gap too, in the same millisecond as the resume, and on a tie the resume
  // gives the reason.
  expect(after(0)).toMatchObject({ reason: 'recent_resume' });
  after(60_000);
  expect(after(59_999)).toMatchObject({ ok: false, retryAfterMs: 1 });
  expect(after(1).ok).toBe(true);

  // A clock that was ahead for a moment looks like a sleep, which then lies in the future.
  const now = Date.now();
  vi.setSystemTime(now + 86_400_000);
  expect(after(0).ok).toBe(false);
  vi.setSystemTime(now);
  expect(after(60_000).ok).toBe(true);
});
