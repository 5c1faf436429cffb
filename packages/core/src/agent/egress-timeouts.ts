import { uploadTimeMs } from '../files/upload-time';

const UPSTREAM_TIMEOUT_MS = { dictation: 120_000, fiber: 120_000, image: 120_000 };

const EGRESS_CLIENT_TIMEOUT_BUFFER_MS = 30_000;

type EgressFamily = keyof typeof UPSTREAM_TIMEOUT_MS;

/** How long the backend waits for each outside service. A recording takes its time to get there. */
export function egressUpstreamTimeoutMs(family: EgressFamily, recordingBytes = 0): number {
  return UPSTREAM_TIMEOUT_MS[family] + uploadTimeMs(recordingBytes);
}

/** Longer than the backend's own wait, so that its error arrives before the client gives up. */
export function egressClientTimeoutMs(family: EgressFamily, recordingBytes?: number): number {
  return egressUpstreamTimeoutMs(family, recordingBytes) + EGRESS_CLIENT_TIMEOUT_BUFFER_MS;
}
