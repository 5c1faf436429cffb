/*
 * Tables pin down text insertion and shortcut handling as plain functions. The last test runs the
 * whole handset path: a fake HID device sends reports, the hook turns them into single or double
 * presses, and the controller calls the registered composer. Fake timers decide which presses form
 * a pair.
 */
import { ok } from '@ostral/contract/envelope';
import { renderHook } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installBridge } from '../bridge-client/bridge.fixture';
import { matchesDictationShortcut, NO_ALT_SIDES, normalizeDictationShortcut } from './dictation-shortcut';
import {
  handleHandsetDoublePress,
  handleHandsetSinglePress,
  registerHandsetControls,
  setHandsetNewChatHandler,
} from './handset/handset-controller';
import { usePopHandset } from './handset/use-pop-handset';
import { insertDictatedText } from './insert-dictated-text';

// For 'ab' at 1, both neighbours are letters, so the word gains a space on each side. For ', you'
// the comma and the space already in the draft suppress both.
test.each([
  ['Hello', 5, 'world', 'Hello world'],
  ['Hello\n', 6, 'world', 'Hello world'],
  ['Hello\n\n', 7, 'world', 'Hello\n\nworld'],
  ['Hi there', 2, ', you', 'Hi, you there'],
  ['ab', 1, 'x', 'a x b'],
  ['Hi', 2, ' ', undefined],
])('%j at %i with %j', (draft, cursor, transcript, text) => {
  expect(insertDictatedText(draft, transcript, cursor)?.text).toBe(text);
});

test.each([
  ['shift+alt', 'ctrl+m'],
  ['shift + Right-Option + ESC', 'alt-right+shift+escape'],
  ['', 'ctrl+m'],
])('the shortcut %j is %s', (spec, normalized) => {
  expect(normalizeDictationShortcut(spec)).toBe(normalized);
});

// The event sets both ctrlKey and altKey, so only getModifierState tells AltGr from a real
// Ctrl+Alt.
test.each([
  ['alt+m', true],
  ['ctrl+alt+m', false],
  ['ctrl+m', false],
])('AltGr+M matches %s: %s', (spec, matches) => {
  const event = new KeyboardEvent('keydown', { code: 'KeyM', ctrlKey: true, altKey: true });
  event.getModifierState = (name) => name === 'AltGraph';
  expect(matchesDictationShortcut(event, spec, NO_ALT_SIDES)).toBe(matches);
});

test("the handset's reports drive the composer that remains after another one closes", async () => {
  vi.useFakeTimers();
  installBridge({ ipc: async () => ok() });
  const device = Object.assign(new EventTarget(), { vendorId: 11549, productId: 15, opened: true });
  Object.defineProperty(navigator, 'hid', {
    configurable: true,
    value: Object.assign(new EventTarget(), { getDevices: async () => [device] }),
  });
  const log: string[] = [];
  const controls = (name: string) => ({
    isDictating: () => log.at(-1) === `${name} start`,
    startDictation: () => log.push(`${name} start`),
    stopAndSend: () => log.push('send'),
    abortDictation: () => log.push('abort'),
  });
  setHandsetNewChatHandler(() => log.push('new chat'));
  onTestFinished(registerHandsetControls(controls('main')));
  // Registered and removed at once, so the main composer must be the active one again.
  registerHandsetControls(controls('popover'))();
  onTestFinished(
    renderHook(() =>
      usePopHandset({ onSinglePress: handleHandsetSinglePress, onDoublePress: handleHandsetDoublePress }),
    ).unmount,
  );
  onTestFinished(() => void vi.useRealTimers());
  // Lets the getDevices promise settle, so that the report listener is attached before the first
  // report.
  await vi.advanceTimersByTimeAsync(0);

  // The first two rows are ignored: a wrong report id, then a byte (0b011) without the 0b100 bit.
  // Gaps of 500 ms outlast the 400 ms window and give start, send, start. The 250 ms gap makes a
  // double press, which aborts and opens a chat.
  for (const [reportId, byte, pause] of [
    [2, 4, 500],
    [1, 3, 500],
    [1, 4, 500],
    [1, 4, 500],
    [1, 4, 500],
    [1, 4, 250],
    [1, 4, 500],
  ] as const) {
    device.dispatchEvent(
      Object.assign(new Event('inputreport'), { reportId, data: new DataView(Uint8Array.of(byte).buffer) }),
    );
    vi.advanceTimersByTime(pause);
  }
  expect(log).toEqual(['main start', 'send', 'main start', 'abort', 'new chat']);
});
