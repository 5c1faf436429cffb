/*
 * Lets an agent's tool call pause until the user has done something in the browser. A wait first
 * takes a screenshot, then fills the session's one slot, `pendingBrowserWait`, and opens a prompt;
 * the returned promise settles when the user continues or refuses, when a newer wait takes the
 * slot, or when the call is aborted. A telemetry span runs along with the wait and is ended on
 * each of these ways out. Slot, prompt and promise have to be closed together by whoever ends the
 * wait.
 */
import { type Span, SpanStatusCode } from '@opentelemetry/api';
import type { BrowserWaitScreenshot } from '@ostral/core/sessions/pending-user-action-request';
import { compactWhitespace } from '@ostral/core/text/compact-whitespace';
import { getTracer } from '@ostral/shared/telemetry/tracer';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { openPrompt, removePendingUserActionRequestAndBroadcast } from './open-prompts';

const DEFAULT_BROWSER_WAIT_REASON = 'Complete the browser step in Chrome';
/**
 * Includes the three dots that mark a shortened reason.
 */
const MAX_BROWSER_WAIT_REASON_LENGTH = 80;
const BROWSER_WAIT_SCREENSHOT_REQUIRED_MESSAGE =
  'Browser wait needs a screenshot, but Chrome did not return one. Leave Chrome on the exact page where the user action is needed, make sure the tab is visible, then call browser_wait_for_user again.';
const CUT_SHORT_MESSAGE = 'The browser wait was cut short';

/**
 * Shared by all sessions and never reset, so that ids do not repeat while the application runs.
 */
let browserWaitCount = 0;

function normalizeBrowserWaitReason(raw: string): string {
  const reason = compactWhitespace(raw) || DEFAULT_BROWSER_WAIT_REASON;
  if (reason.length <= MAX_BROWSER_WAIT_REASON_LENGTH) return reason;
  // Takes the first 77 characters and adds three dots. The cut can fall inside a surrogate pair,
  // and toWellFormed replaces the half that is left. If the cut leaves a space at the end, the
  // result is shorter: 76 characters and the dots make 79.
  return `${reason
    .slice(0, MAX_BROWSER_WAIT_REASON_LENGTH - 3)
    .trimEnd()
    .toWellFormed()}...`;
}

export async function captureSessionChromeScreenshot(
  context: SessionContext,
  sessionId: string,
  agentId?: string,
): Promise<BrowserWaitScreenshot | null> {
  // An id that resolves to no session is passed on as it came.
  const id = context.sessions.resolve(sessionId)?.id ?? sessionId;
  return (await context.services.chromeBroker?.captureSessionChromeScreenshot(id, agentId)) ?? null;
}

async function requireScreenshot(
  context: SessionContext,
  session: SessionInstance,
  agentId: string | undefined,
  span: Span,
): Promise<BrowserWaitScreenshot> {
  let cause: unknown;
  // The catch handler returns undefined, while a capture without a result gives null. The span
  // attribute below tells the two apart as `error` and `missing`.
  const screenshot = await captureSessionChromeScreenshot(context, session.id, agentId).catch(
    (error: unknown) => {
      cause = error;
    },
  );
  if (screenshot) {
    span.setAttribute('browser.wait_screenshot', 'captured');
    return screenshot;
  }
  span.setAttribute('browser.wait_screenshot', screenshot === null ? 'missing' : 'error');
  // The span is ended here because the throw below leaves the caller no chance to do so.
  span.setStatus({ code: SpanStatusCode.ERROR, message: BROWSER_WAIT_SCREENSHOT_REQUIRED_MESSAGE }).end();
  context.log.error(
    `[chrome] Failed to capture required browser_wait_for_user screenshot for session ${session.id}:`,
    cause,
  );
  throw new Error(BROWSER_WAIT_SCREENSHOT_REQUIRED_MESSAGE, { cause });
}

async function requestBrowserWaitForUser(
  context: SessionContext,
  session: SessionInstance,
  rawReason: string,
  signal: AbortSignal,
  agentId?: string,
): Promise<void> {
  const reason = normalizeBrowserWaitReason(rawReason);
  const span = getTracer().startSpan('browser.wait_for_user', {
    attributes: { 'session.id': session.id, 'browser.wait_reason': reason },
  });
  const screenshot = await requireScreenshot(context, session, agentId, span);
  // The signal may have fired during the capture. A listener added after that would not be called,
  // and the wait would ignore the abort.
  if (signal.aborted) {
    span.setAttribute('browser.wait_outcome', 'rejected').end();
    throw new Error(CUT_SHORT_MESSAGE);
  }
  const requestId = `browser-wait-${session.id}-${++browserWaitCount}`;

  // A session has one slot. The wait that loses it could never be continued, and its tool call would hang.
  const replaced = session.pendingBrowserWait;
  // From here to the opened prompt nothing is awaited, so no other wait can get in between. The
  // slot is not emptied, as the new wait overwrites it.
  if (replaced) {
    removePendingUserActionRequestAndBroadcast(context, session, replaced.requestId);
    replaced.reject(new Error('A newer browser wait replaced this one'));
  }

  return new Promise((resolve, reject) => {
    // Settling ends the span and the promise and no more. The caller also removes the prompt and
    // empties the slot.
    const wait = {
      requestId,
      agentId,
      resolve() {
        span.setAttribute('browser.wait_outcome', 'confirmed').end();
        resolve();
      },
      reject(error: Error) {
        span.setAttribute('browser.wait_outcome', 'rejected');
        span.setStatus({ code: SpanStatusCode.ERROR, message: error.message }).end();
        reject(error);
      },
    };
    session.pendingBrowserWait = wait;
    // The call can be cut short while the turn goes on, as by an urgent message.
    signal.addEventListener('abort', () => {
      // The listener outlives the wait. Once the wait is settled or replaced, the slot holds null
      // or a newer one, which this abort must not touch.
      if (session.pendingBrowserWait !== wait) return;
      removePendingUserActionRequestAndBroadcast(context, session, requestId);
      session.pendingBrowserWait = null;
      wait.reject(new Error(CUT_SHORT_MESSAGE));
    });
    // Opened last, so that the slot is filled by the time the windows learn of the prompt and can
    // answer it.
    openPrompt(context, session, { type: 'browser_wait_for_user', requestId, reason, screenshot });
  });
}

/** What a session's agent needs of the managed browser. */
export function createBrowserRuntimeCallbacks(context: SessionContext, session: SessionInstance) {
  return {
    async onChromeNeeded(): Promise<void> {
      try {
        // Read at each call, since the broker may be connected after these callbacks were made.
        const { chromeBroker } = context.services;
        if (!chromeBroker) throw new Error('The managed browser is not available.');
        await chromeBroker.ensureSessionChromeReady(session.id);
        context.log.info(`[chrome] Chrome ready for session ${session.id}`);
      } catch (error) {
        context.log.error(`[chrome] Failed to ensure Chrome for session ${session.id}:`, error);
        throw error;
      }
    },
    /** Settles when the user has finished the step, or when the turn ends first. */
    onBrowserWaitForUser: (reason: string, signal: AbortSignal, agentId?: string) =>
      requestBrowserWaitForUser(context, session, reason, signal, agentId),
  };
}
