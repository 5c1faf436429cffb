/*
 * Sends a request with a time limit on each attempt and a bounded number of attempts, logging how
 * each one went. Responses with a retryable status are turned into errors, because the retry
 * helper reacts to what is thrown.
 */
import { withRetry } from '@ostral/core/async/with-retry';
import type { ReportLog } from './report-log';

const BUG_REPORT_ATTEMPTS = 3;
const BUG_REPORT_RETRY_BASE_DELAY_MS = 500;

type SendRequest = (signal: AbortSignal) => Promise<Response>;

/**
 * Keeps the response, so that a caller who runs out of attempts can still inspect it.
 */
export class RetryableStatusError extends Error {
  constructor(readonly response: Response) {
    super(`Retryable HTTP ${response.status}`);
  }
}

function shouldRetryHttpStatus(status: number): boolean {
  // A 404 is handed back as a normal response, while 429 and 503 are tried again.
  return status === 408 || status === 429 || status >= 500;
}

/** The limit covers the wait for the response, not the reading of its body. */
export async function withTimeoutSignal(timeoutMs: number, send: SendRequest): Promise<Response> {
  const controller = new AbortController();
  // Aborting ends the wait only if send passes the signal on to its request.
  const timer = setTimeout(() => controller.abort(new Error(`Timed out after ${timeoutMs}ms`)), timeoutMs);
  try {
    return await send(controller.signal);
  } finally {
    clearTimeout(timer);
  }
}

/** Gives the first response that is not worth another try, and throws the last failure when there is none. */
export function withBoundedRetry(
  {
    log,
    phase,
    timeoutMs,
    artifact,
  }: { log: ReportLog; phase: string; timeoutMs: number; artifact?: string },
  send: SendRequest,
): Promise<Response> {
  let attempt = 0;
  return withRetry(
    async () => {
      const fields = { artifact, attempt: ++attempt, timeoutMs };
      log.step(`${phase}.attempt.start`, fields);
      try {
        const response = await withTimeoutSignal(timeoutMs, send);
        log.step(`${phase}.attempt.done`, { ...fields, status: response.status, ok: response.ok });
        if (shouldRetryHttpStatus(response.status)) throw new RetryableStatusError(response);
        return response;
      } catch (error) {
        // Sees network errors, timeouts and the retryable statuses thrown above, so such a status
        // is logged both as done and as failed.
        log.failure(`${phase}.attempt.failed`, error, fields);
        throw error;
      }
    },
    { maxAttempts: BUG_REPORT_ATTEMPTS, delay: (failed) => BUG_REPORT_RETRY_BASE_DELAY_MS * failed },
  );
}
