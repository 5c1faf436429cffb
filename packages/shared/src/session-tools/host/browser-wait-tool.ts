/*
 * Offers the agent one tool that holds its work until the user has acted in the browser window.
 * The handler passes the reason and the call's signal to a callback registered for the session,
 * and how the promise of that callback settles decides the answer: fulfilled gives a text result,
 * rejected an error result. The callback is looked up at each call and not when the tool is
 * created.
 */
import { tool } from '@ostral/claude-agent-sdk/tools';
import { z } from 'zod';
import { callSignal } from '../call-signal';
import { getSessionScopedToolCallbacks } from '../session-scoped-tool-callbacks';
import type { SessionToolFamily } from '../tool-family';
import { errorResult, type ToolResult, textResult } from '../tool-result';

const DESCRIPTION = `Pause and ask the user to act in the browser window. Use it for:
- sign-in and authentication pages
- CAPTCHAs and bot checks
- cookie dialogs that block the content
- two-factor prompts
- any page that needs the user's own input

Before calling, leave this session's Chrome tab on the exact page where the user must act. Ostral captures that tab, shows the screenshot with your message, and waits for the user to click "Done". If it cannot capture the screenshot, the tool returns an error: keep Chrome on that page and retry once the page is visibly loaded.

Do not use it for pages that you can operate yourself with clicks and typing. It is only for steps that need the user's judgment or credentials.`;

async function waitForUser(sessionId: string, reason: string, signal: AbortSignal): Promise<ToolResult> {
  const wait = getSessionScopedToolCallbacks(sessionId)?.onBrowserWaitForUser;
  if (!wait) return errorResult('Browser wait is unavailable in this environment.');
  try {
    // What the promise resolves to is ignored, since its fulfilment alone counts as the user's
    // confirmation.
    await wait(reason, signal);
    return textResult('User confirmed — you may continue browsing.');
  } catch (error) {
    // An Error with an empty message, or a thrown value that is no Error, falls through to the
    // general text, so the agent never gets a blank answer.
    return errorResult((error instanceof Error && error.message) || 'User cancelled the browser wait.');
  }
}

export const browserWaitTool: SessionToolFamily = {
  createTools: ({ sessionId }) => [
    tool(
      'browser_wait_for_user',
      DESCRIPTION,
      {
        reason: z
          .string()
          .min(1)
          .max(80)
          .describe(
            'A short action phrase for what the user has to do, such as "Log in" or "Solve the CAPTCHA"',
          ),
      },
      ({ reason }, extra) => waitForUser(sessionId, reason, callSignal(extra)),
    ),
  ],
};
