/*
 * Takes browser waits through their possible ends, one after the other in a single session: no
 * screenshot, replaced by a newer wait, continued, refused, and cut short by the signal. After
 * each end but the replacement the list of prompts must be empty again. All the waits share one
 * signal, so the abort at the end also reaches the listeners of those that were settled before,
 * which must do nothing.
 */
import type { BrowserWaitScreenshot } from '@ostral/core/sessions/pending-user-action-request';
import { expect, test, vi } from 'vitest';
import { startSessionHandlers } from '../rpc/session-rpc.fixture';
import { eventually } from '../session-manager.fixture';
import { continueBrowserWaitForUser, refuseRequest } from './answer-prompts';
import { createBrowserRuntimeCallbacks } from './browser-callbacks';

test('a browser wait needs a screenshot, and holds the agent until the user continues', async () => {
  const { open, context, manager } = await startSessionHandlers();
  const { session, sessionId } = await open();
  const callbacks = createBrowserRuntimeCallbacks(context, session);
  const call = new AbortController();
  const onBrowserWaitForUser = (reason: string) => callbacks.onBrowserWaitForUser(reason, call.signal);
  await expect(onBrowserWaitForUser('Sign in')).rejects.toThrow('Browser wait needs a screenshot');
  expect(session.pendingUserActionRequests).toEqual([]);

  const screenshot: BrowserWaitScreenshot = { src: 'data:image/png;base64,AA==', alt: 'Page' };
  const done = async () => {};
  manager.connect({
    chromeBroker: {
      captureSessionChromeScreenshot: async () => screenshot,
      acquireSessionChrome: vi.fn(),
      focusSessionChrome: vi.fn(),
      ensureSessionChromeReady: done,
      releaseSessionChrome: done,
      invalidateSessionChrome: done,
    },
  });
  // Both calls are started without waiting for the first, which would not settle by itself. The
  // expectation is attached at once, so that the rejection is never left unhandled.
  const replaced = expect(onBrowserWaitForUser(' ')).rejects.toThrow('replaced');
  const wait = onBrowserWaitForUser('x'.repeat(81));
  await replaced;
  // 81 characters are one too many: 77 are kept and three dots make it 80. The prompt opens only
  // after the screenshot was taken, hence the polling.
  await eventually(() =>
    expect(session.pendingUserActionRequests).toMatchObject([{ reason: `${'x'.repeat(77)}...`, screenshot }]),
  );

  // A wrong id must leave the wait in place, as the next call continues it.
  expect(await continueBrowserWaitForUser(context, sessionId, 'stale')).toBe(false);
  expect(await continueBrowserWaitForUser(context, sessionId, session.pendingBrowserWait!.requestId)).toBe(
    true,
  );
  await wait;
  expect(session.pendingUserActionRequests).toEqual([]);

  const refused = expect(onBrowserWaitForUser('Sign in')).rejects.toThrow('refused');
  await eventually(() => expect(session.pendingUserActionRequests).toHaveLength(1));
  await refuseRequest(context, sessionId, session.pendingBrowserWait!.requestId);
  await refused;
  expect(session.pendingUserActionRequests).toEqual([]);

  const cutShort = expect(onBrowserWaitForUser('Sign in')).rejects.toThrow('cut short');
  await eventually(() => expect(session.pendingUserActionRequests).toHaveLength(1));
  call.abort();
  await cutShort;
  expect(session.pendingUserActionRequests).toEqual([]);
});
