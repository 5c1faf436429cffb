/*
 * Signs the user in through a browser page and a callback. startHandoff makes the PKCE pair and a
 * random state, keeps them as the pending claim and opens the page with the challenge.
 * handleDeepLinkCallback takes the claim, compares the state, trades code and verifier for tokens
 * and passes these to completeAuthenticatedSession. A callback that fails at one of these checks
 * or steps goes through refuse, which logs it, tells the windows and returns the same reason to
 * the caller.
 */
import { randomBytes } from 'node:crypto';
import type { HandoffFailureReason } from '@ostral/core/account/auth-status';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { generatePKCE } from '@ostral/shared/auth/pkce';
import { machineHashHeaders } from '@ostral/shared/credentials/machine-id';
import { sessionLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { readBackendError } from '../backend/backend-envelope';
import type { BackendFetch } from '../backend/backend-fetch';
import type { AccountServices } from './account-services';
import { type AuthenticatedSessionArgs, completeAuthenticatedSession } from './complete-session';

/**
 * 10 × 60,000 = 600,000 ms, so a claim made at 12:00 still serves a callback at 12:10 sharp, but
 * not a millisecond later.
 */
const HANDOFF_TTL_MS = 10 * 60_000;

/**
 * The verifier stays here until the exchange. The browser gets only the challenge, so a code taken
 * from the callback is of no use without this object.
 */
interface PendingHandoff {
  verifier: string;
  state: string;
  expiresAt: number;
}

export interface WebHandoffDeps extends AccountServices {
  webUrl: string;
  /** Opens the URL in the system browser. */
  openUrl(url: string): Promise<void>;
  /** Tells every window. Success reaches them as an ordinary change of the sign-in. */
  emitFailure(failure: { reason: HandoffFailureReason }): void;
}

/** Signs the user in through the web app, which hands back a one-time code bound to a PKCE challenge. */
export interface WebHandoffController {
  startHandoff(): Promise<
    { success: true; openedUrl: string } | { success: false; error: 'open_external_failed' }
  >;
  handleDeepLinkCallback(callback: {
    code: string;
    state: string;
  }): Promise<{ success: true } | { success: false; error: HandoffFailureReason }>;
  cancelPending(): void;
  inspectPending(): PendingHandoff | null;
}

const exchangeReply = z.object({
  data: z.object({
    access_token: z.string(),
    refresh_token: z.string(),
    // Without an address the stored sign-in would not count as one.
    email: z.string().min(1),
    name: z.string().nullish(),
    ip_hash: z.string().nullish(),
  }),
});

async function exchangeHandoffCode(
  backendFetch: BackendFetch,
  code: string,
  codeVerifier: string,
): Promise<AuthenticatedSessionArgs> {
  // The code and its verifier vouch for this request, so it is sent without the stored sign-in.
  const response = await backendFetch(
    '/auth/desktop/exchange',
    {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...machineHashHeaders() },
      body: JSON.stringify({ code, code_verifier: codeVerifier }),
    },
    { auth: false },
  );
  // Prefers the code from the backend's error body. Without one, a 502 for instance reads
  // "exchange failed: http_502".
  if (!response.ok)
    throw new Error(
      `exchange failed: ${(await readBackendError(response)).code || `http_${response.status}`}`,
    );
  // A body that is not JSON becomes undefined, fails the schema and ends in the same error as a
  // reply without tokens. The first data is the parse result, the second the field of the reply.
  const data = exchangeReply.safeParse(await response.json().catch(() => undefined)).data?.data;
  if (!data) throw new Error('exchange response missing tokens');
  return {
    accessToken: data.access_token,
    refreshToken: data.refresh_token,
    email: data.email,
    name: data.name ?? undefined,
    ipHash: data.ip_hash ?? undefined,
    authMethod: 'web_handoff',
  };
}

export function createWebHandoffController(deps: WebHandoffDeps): WebHandoffController {
  // Holds one claim at most. A second startHandoff replaces the first, whose page then comes back
  // with a state that no longer matches.
  let pending: PendingHandoff | null = null;

  function refuse(reason: HandoffFailureReason, level: 'warn' | 'error', message: string) {
    sessionLog[level](`[web-handoff] ${message}`);
    deps.emitFailure({ reason });
    return { success: false, error: reason } as const;
  }

  return {
    async startHandoff() {
      const { verifier, challenge } = generatePKCE();
      // 24 random bytes give 24 × 8 / 6 = 32 characters, without padding and fit for a query.
      const state = randomBytes(24).toString('base64url');
      // Set before the browser opens, because the callback may arrive while openUrl is still
      // waiting.
      pending = { verifier, state, expiresAt: Date.now() + HANDOFF_TTL_MS };
      try {
        const page = new URL('/signin', deps.webUrl).href;
        const openedUrl = `${page}?${new URLSearchParams({ desktop_handoff: '1', code_challenge: challenge, state })}`;
        await deps.openUrl(openedUrl);
        // Without the query: the state is a secret until the callback has used it.
        sessionLog.info(`[web-handoff] opened browser handoff URL ${page}`);
        return { success: true, openedUrl };
      } catch (error) {
        pending = null;
        // The error may quote the whole URL, so the state is cut out of its message before it is
        // logged.
        sessionLog.warn(
          `[web-handoff] opening the URL externally failed: ${toErrorMessage(error).replaceAll(state, '…')}`,
        );
        return { success: false, error: 'open_external_failed' };
      }
    },

    async handleDeepLinkCallback({ code, state }) {
      // A claim serves one callback, whatever comes of it.
      const claim = pending;
      // Cleared before the first await, so a second callback that arrives during the exchange
      // finds nothing pending.
      pending = null;
      if (!claim) return refuse('no_pending', 'warn', 'deep-link callback arrived with no pending request');
      if (Date.now() > claim.expiresAt)
        return refuse('expired', 'warn', 'deep-link callback arrived after TTL expired');
      // Compared before the exchange, so that a code which came with a foreign state is not sent
      // to the backend.
      if (state !== claim.state)
        return refuse('state_mismatch', 'warn', 'deep-link callback state did not match in-flight request');

      let signIn: AuthenticatedSessionArgs;
      try {
        signIn = await exchangeHandoffCode(deps.backendFetch, code, claim.verifier);
      } catch (error) {
        return refuse('exchange_failed', 'error', `code exchange failed: ${toErrorMessage(error)}`);
      }
      try {
        await completeAuthenticatedSession(deps, signIn);
      } catch (error) {
        // Lets the windows show the sign-in as it now stands before they hear of the failure.
        await deps.authProvider.broadcastAuthStatus();
        return refuse(
          'session_failed',
          'error',
          `completeAuthenticatedSession failed: ${toErrorMessage(error)}`,
        );
      }
      sessionLog.info(`[web-handoff] sign-in completed for ${signIn.email}`);
      return { success: true };
    },

    cancelPending() {
      pending = null;
    },

    inspectPending: () => pending,
  };
}
