/*
 * Runs one shutdown over four services on a fake clock, so that time limits of many seconds pass
 * at once.
 */
import { sleep } from '@ostral/core/async/delay';
import { afterEach, expect, test, vi } from 'vitest';
import { Lifecycle } from './lifecycle';

afterEach(() => vi.useRealTimers());

test('a shutdown outlasts a failing and a hanging service, and flushes what the stops wrote', async () => {
  vi.useFakeTimers();
  const steps: string[] = [];
  const lifecycle = new Lifecycle();
  lifecycle.add({ name: 'failing', stop: () => Promise.reject(new Error('broken')) });
  lifecycle.add({ name: 'hanging', stop: () => new Promise(() => {}) });
  lifecycle.add({
    name: 'mail on its way',
    // Sixty seconds is far beyond the usual limit of five, but within the ninety that this service
    // asks for.
    stop: () => sleep(60_000).then(() => steps.push('sent')),
    stopLimitMs: 90_000,
  });
  lifecycle.add({
    name: 'sessions',
    flush: () => steps.push('flush'),
    stop: () => sleep(100).then(() => steps.push('stop')),
  });

  // Both have to run together: the shutdown waits for timers that fire only while the fake clock
  // is being advanced.
  await Promise.all([lifecycle.shutDown(), vi.runAllTimersAsync()]);

  expect(steps).toEqual(['flush', 'stop', 'sent', 'flush']);
});
