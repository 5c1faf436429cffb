/** How long the backend waits for each outside service. */
export const EGRESS_UPSTREAM_TIMEOUT_MS = { dictation: 120_000, fiber: 120_000, image: 120_000 } as const;

const EGRESS_CLIENT_TIMEOUT_BUFFER_MS = 30_000;

/** Longer than the backend's own wait, so that its error arrives before the client gives up. */
export function egressClientTimeoutMs(key: keyof typeof EGRESS_UPSTREAM_TIMEOUT_MS): number {
  return EGRESS_UPSTREAM_TIMEOUT_MS[key] + EGRESS_CLIENT_TIMEOUT_BUFFER_MS;
}
