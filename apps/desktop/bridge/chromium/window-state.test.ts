/*
 * Checks, with fake timers and a stubbed host function, that `reportWindowState` finds a change of
 * focus by polling.
 */
import { POST_TO_HOST } from '@ostral/contract/bridge/chromium-link';
import { decodeWire } from '@ostral/contract/bridge/wire-codec';
import { expect, onTestFinished, test, vi } from 'vitest';
import { reportWindowState } from './window-state';

test('a focus that came without an event is reported, and only once', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const reports: unknown[] = [];
  vi.stubGlobal(POST_TO_HOST, (text: string) => reports.push(decodeWire(text)));
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  reportWindowState();

  hasFocus.mockReturnValue(true);
  // Covers five checks, one a second: the first sees the change and reports it, the other four
  // find nothing new.
  vi.advanceTimersByTime(5000);

  expect(reports).toMatchObject([{ focused: false }, { focused: true }]);
});
