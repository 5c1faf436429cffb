/*
 * Checks which cause wins among rival pieces of evidence, and how the watchdog behaves around its
 * probe and after a sleep. The timing tests share a helper that installs fake timers and takes the
 * probe from the test, so no real time passes and no request is made.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { classifyIdleTimeout, type IdleTimeoutEvidence } from './classify-idle-timeout';
import type { ConnectivityProbe } from './connectivity-probe';
import { IdleWatchdog } from './idle-watchdog';

// The first four rows hold rival evidence, so they pin down the precedence inside findCause.
test.each<[Partial<IdleTimeoutEvidence>, string]>([
  [{ waitingForUserInput: true, activeToolName: 'Bash' }, 'waiting_for_user'],
  [
    { diagnosticText: 'Stream idle timeout', connectivity: { reachability: 'unreachable' } },
    'provider_stream_idle',
  ],
  [{ diagnosticText: 'fetch failed', activeToolName: 'Bash' }, 'local_network_error'],
  [
    { diagnosticText: 'fetch failed', activeToolName: 'Bash', connectivity: { reachability: 'reachable' } },
    'tool_hung',
  ],
  [{ lastAgentEventType: 'tool_result' }, 'model_idle_timeout'],
])('%j points to %s', (evidence, cause) => {
  expect(
    classifyIdleTimeout({ idleTimeoutMs: 1, idleActualMs: 1, waitingForUserInput: false, ...evidence }).cause,
  ).toBe(cause);
});

function watch(idleTimeoutMs: number, probe: ConnectivityProbe) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const onTimeout = vi.fn();
  const watchdog = new IdleWatchdog({
    probe,
    isWaitingForUserInput: () => false,
    gatherEvidence: () => ({}),
    onTimeout,
  });
  watchdog.idleTimeoutMs = idleTimeoutMs;
  watchdog.arm();
  return { watchdog, onTimeout };
}

test.each([
  ['arm', 0],
  ['clear', 0],
  [undefined, 1],
] as const)('%s during the probe leaves %i firings', async (action, firings) => {
  // Stays unsettled until the test rejects it, which holds the firing open long enough to call arm
  // or clear in between.
  const probe = Promise.withResolvers<never>();
  const { watchdog, onTimeout } = watch(100, () => probe.promise);
  await vi.advanceTimersByTimeAsync(100);
  if (action) watchdog[action]();
  probe.reject(new Error('no probe'));
  await vi.advanceTimersByTimeAsync(1);
  // Without an action the rejected probe counts as unknown reachability, and the timeout is still
  // reported.
  expect(onTimeout).toHaveBeenCalledTimes(firings);
});

test('a turn outlives the sleep of the machine, at whose end the timer comes due', async () => {
  const { onTimeout } = watch(20 * 60_000, async () => ({ reachability: 'unreachable' }));
  // Firing one timer stands for waking up. The watchdog waits in steps of 30 seconds, so this
  // takes 30 seconds off the 20 minutes and leaves 19.5, which the next advance covers.
  await vi.advanceTimersToNextTimerAsync();
  expect(onTimeout).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(20 * 60_000);
  expect(onTimeout).toHaveBeenCalledOnce();
});
