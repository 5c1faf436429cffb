import { POST_TO_HOST } from '@ostral/contract/bridge/chromium-link';
import { decodeWire } from '@ostral/contract/bridge/wire-codec';
import { expect, test, vi } from 'vitest';
import { reportWindowState } from './window-state';

test('a focus that came without an event is reported at the first key, and only then', () => {
  const reports: unknown[] = [];
  vi.stubGlobal(POST_TO_HOST, (text: string) => reports.push(decodeWire(text)));
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  reportWindowState();

  hasFocus.mockReturnValue(true);
  for (const key of 'hi') document.body.dispatchEvent(new KeyboardEvent('keydown', { key }));

  expect(reports).toMatchObject([{ focused: false }, { focused: true }]);
});
