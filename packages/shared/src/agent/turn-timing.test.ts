/*
 * Captures what the timer writes to stdout and compares whole lines, with the varying times cut
 * out or replaced.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { endTurnSpan, logTurnStep, startTurnSpan } from './turn-timing';

test('prints only when switched on, and pairs a start with its first end', () => {
  const write = vi.spyOn(process.stdout, 'write').mockReturnValue(true);
  onTestFinished(() => {
    write.mockRestore();
    vi.unstubAllEnvs();
  });
  // Called before the variable is set and missing from the output below, which shows that the
  // switch is read at each call.
  logTurnStep('hidden');
  vi.stubEnv('OSTRAL_TURN_TIMING', '1');
  logTurnStep('load-start', 'session-12345678', { model: 'opus', count: 2 });
  // Closes `load-start` and so carries a duration; the `load-done` after it finds no open start
  // and prints none.
  logTurnStep('load-failed');
  logTurnStep('load-done');
  endTurnSpan(startTurnSpan('fetch'));

  expect(
    write.mock.calls.map(([line]) =>
      String(line)
        .replace(/ t=\d+ dt=\d+ms/, '')
        .replace(/\d+ms/, 'Nms'),
    ),
  ).toEqual([
    '[turn-timing] step=load-start sid=12345678 model=opus count=2\n',
    '[turn-timing] step=load-failed duration=Nms sid=-\n',
    '[turn-timing] step=load-done sid=-\n',
    '[turn-timing] step=fetch-start #1 sid=-\n',
    '[turn-timing] step=fetch-done #1 duration=Nms sid=-\n',
  ]);
});
