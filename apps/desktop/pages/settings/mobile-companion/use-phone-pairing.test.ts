/*
 * Runs the pairing hook on fake timers against a stubbed main process, counting status requests to
 * see when polling runs, stops and starts again.
 */
import { ok } from '@ostral/contract/envelope';
import { act, renderHook } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { usePhonePairing } from './use-phone-pairing';

test('checking pauses after ten minutes, resumes on request and ends once a number is linked', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Read when the handler runs, so reassigning it later changes what the next poll sees. The space
  // and plus exercise the URI encoding: 'A B+' becomes A%20B%2B.
  let status: object = { connected: false, claimCode: 'A B+', smsLinePhoneNumber: '+15550100' };
  const main = installMainProcess({ 'mobileCompanion.get': () => ok(status) });
  const { result, unmount } = renderHook(usePhonePairing);
  onTestFinished(unmount);
  async function checksDuring(ms: number): Promise<number> {
    const before = main.sent('mobileCompanion.get').length;
    await act(() => vi.advanceTimersByTimeAsync(ms));
    return main.sent('mobileCompanion.get').length - before;
  }

  await checksDuring(600_000);
  expect(result.current.state).toMatchObject({ smsUri: 'sms:+15550100?body=A%20B%2B', paused: true });
  expect(await checksDuring(60_000)).toBe(0);

  await act(async () => result.current.onResume());
  // The immediate check made by onResume falls before this count, so 6000 ms at one poll per 3000
  // ms gives 2.
  expect(await checksDuring(6000)).toBe(2);
  status = { connected: true, handle: '+15550199' };
  await checksDuring(3000);
  expect(result.current.state).toEqual({ kind: 'connected', handle: '+15550199' });
  expect(await checksDuring(60_000)).toBe(0);
});
