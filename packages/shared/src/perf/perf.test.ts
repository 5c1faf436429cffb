/*
 * Follows one operation name through a disabled, a successful and a failing measurement, and reads
 * the result from the stats and from the line on stderr.
 */
import { expect, test, vi } from 'vitest';
import { perf } from './perf';

test('records only while enabled, also when the operation fails', async () => {
  const stderr = vi.spyOn(process.stderr, 'write').mockReturnValue(true);
  perf.start('ignored')();
  expect(perf.formatStatsSummary()).toBe('No performance metrics collected');

  perf.setEnabled(true);
  const span = perf.span('send', { id: 'a' });
  span.mark('queued');
  span.end();
  await expect(perf.measure('send', () => Promise.reject(new Error('no')))).rejects.toThrow('no');
  expect(stderr.mock.calls[0]?.[0]).toMatch(
    / \[PERF\] send: \d+\.\d\dms \(queued:\d+\.\dms\) \{"id":"a"\}\n$/,
  );
  const stats = perf.getStats().get('send')!;
  // The rejected operation counts as well. Of two durations, floor(2 × 0.5) picks index 1, so p50
  // equals the maximum.
  expect(stats).toMatchObject({ count: 2, p50Ms: stats.maxMs });
});
