import { sleep } from '@ostral/core/async/delay';
import { ipcLog } from '@ostral/shared/logging/logger';
import type { ConnectApi } from './connect-api';

export const DEFAULT_CONNECT_TIMING = {
  pollFastIntervalMs: 1000,
  pollSlowIntervalMs: 10_000,
  pollFastWindowMs: 5 * 60_000,
  pollTimeoutMs: 15 * 60_000,
  passiveWatchIntervalMs: 20_000,
  passiveWatchDurationMs: 60 * 60_000,
  transientCooldownMs: 2000,
};

export type ConnectTiming = typeof DEFAULT_CONNECT_TIMING;

export interface PollOutcome {
  status: 'connected' | 'failed' | 'timeout';
  accountIndex?: number;
}

interface Poll {
  api: ConnectApi;
  timing: ConnectTiming;
  integrationId: string;
  requestId: string;
  /** Once it aborts no further request is sent, and the outcome means nothing. */
  signal: AbortSignal;
}

/** Follows a sign-in that the user is completing in the browser. */
export async function pollConnect({
  api,
  timing,
  integrationId,
  requestId,
  signal,
}: Poll): Promise<PollOutcome> {
  const startedAt = Date.now();
  const elapsed = () => Date.now() - startedAt;
  try {
    for (;;) {
      await sleep(
        elapsed() < timing.pollFastWindowMs ? timing.pollFastIntervalMs : timing.pollSlowIntervalMs,
      );
      if (signal.aborted || elapsed() > timing.pollTimeoutMs) return { status: 'timeout' };
      const { status, accountIndex } = await api.status(requestId);
      if (status === 'connected') return { status, accountIndex };
      if (status !== 'pending') return { status: 'failed' };
    }
  } catch (error) {
    ipcLog.warn(`integration connect poll error for ${integrationId}:`, error);
    return { status: 'failed' };
  }
}

/** Keeps an eye on a sign-in that the app gave up on, since the user may still complete it. */
export async function watchForLateConnect({
  api,
  timing,
  integrationId,
  requestId,
  signal,
}: Poll): Promise<PollOutcome> {
  const deadline = Date.now() + timing.passiveWatchDurationMs;
  for (;;) {
    await sleep(timing.passiveWatchIntervalMs);
    if (signal.aborted || Date.now() > deadline) return { status: 'timeout' };
    try {
      const { status, accountIndex } = await api.status(requestId);
      if (status === 'connected' || status === 'failed') return { status, accountIndex };
    } catch (error) {
      ipcLog.warn(`passive watch poll error for ${integrationId}:`, error);
    }
  }
}
