/*
 * Builds a function that sends one HEAD request to the model provider and reports whether an
 * answer came back. The environment variable is read when the probe runs, not when it is built. A
 * failed request becomes an unreachable result instead of a rejection.
 */
import type { Reachability } from '@ostral/core/agent/agent-event';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { stripTrailingSlashes } from '@ostral/core/links/strip-trailing-slashes';
import { ANTHROPIC_API_URL } from '@ostral/core/llm-connections/endpoint';

const PROBE_TIMEOUT_MS = 1500;
export const MAX_PROBE_DETAIL_LENGTH = 120;

export interface ConnectivityProbeResult {
  reachability: Reachability;
  detail?: string;
}

export type ConnectivityProbe = () => Promise<ConnectivityProbeResult>;

/** Any HTTP answer counts as reachable, so the probe needs no credentials. */
export function createIdleTimeoutConnectivityProbe(baseUrlOverride?: string): ConnectivityProbe {
  return async () => {
    // A blank override is not nullish, so it skips the environment variable and, once trimmed,
    // leads to the default.
    const baseUrl = (baseUrlOverride ?? process.env.ANTHROPIC_BASE_URL)?.trim() || ANTHROPIC_API_URL;
    const signal = AbortSignal.timeout(PROBE_TIMEOUT_MS);
    try {
      const { status } = await fetch(`${stripTrailingSlashes(baseUrl)}/v1/models`, {
        method: 'HEAD',
        signal,
      });
      return { reachability: 'reachable', detail: `status_${status}` };
    } catch (error) {
      // Only the timeout can abort this signal, so its state tells a slow host from a failed
      // connection.
      return {
        reachability: 'unreachable',
        detail: signal.aborted ? 'probe_timeout' : toErrorMessage(error).slice(0, MAX_PROBE_DETAIL_LENGTH),
      };
    }
  };
}
